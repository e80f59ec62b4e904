import { deviceEntries, outputAudioDevices } from '../devices';
import { hidden } from '../properties';
import { Form, flagRow, listRow, numberRow, plainChoices, textRow } from './form';
import { profile } from './profile';

/** The studio reads these rows itself; the engine only keeps them. */
export const general = new Form(profile, [
  {
    name: 'Output',
    rows: [
      flagRow('WarnBeforeStartingStream', 'Show confirmation dialog when starting streams', false),
      flagRow('WarnBeforeStoppingStream', 'Show confirmation dialog when stopping streams', false),
      flagRow('RecordWhenStreaming', 'Automatically record when streaming', false),
      flagRow('KeepRecordingWhenStreamStops', 'Keep recording when stream stops', false),
      flagRow(
        'ReplayBufferWhileStreaming',
        'Automatically start replay buffer when streaming',
        false,
      ),
      flagRow('KeepReplayBufferStreamStops', 'Keep replay buffer active when stream stops', false),
    ],
  },
  {
    // Misspelt like this in the dictionaries.
    name: 'Source Alignement Snapping',
    rows: [
      flagRow('SnappingEnabled', 'Enable', true),
      {
        ...numberRow('SnapDistance', 'Snap Sensitivity', 8, [0, 100]),
        type: 'OBS_PROPERTY_DOUBLE',
      },
      flagRow('ScreenSnapping', 'Snap Sources to edge of screen', true),
      flagRow('SourceSnapping', 'Snap Sources to other sources', true),
      flagRow('CenterSnapping', 'Snap Sources to horizontal and vertical center', false),
    ],
  },
]);

/** The engine mixes in stereo at 48 kHz. */
export const audio = new Form(profile, [
  {
    name: 'Untitled',
    rows: [
      listRow(
        'SampleRate',
        'Sample Rate (requires a restart)',
        48_000,
        [['48kHz', 48_000]],
        hidden,
      ),
      listRow(
        'ChannelSetup',
        'Channels (requires a restart)',
        'Stereo',
        plainChoices(['Stereo']),
        hidden,
      ),
    ],
  },
]);

const streaming = { lockedBy: 'streaming' } as const;

export const advanced = new Form(profile, [
  {
    name: 'Untitled',
    rows: [
      listRow(
        'enginePriority',
        'Process Priority',
        'Normal',
        plainChoices(['High', 'Normal', 'Below Normal', 'Idle']),
        hidden,
      ),
    ],
  },
  {
    name: 'Video',
    rows: [
      listRow(
        'ColorFormat',
        'Color Format',
        'NV12',
        plainChoices(['NV12', 'P010', 'I010']),
        hidden,
      ),
      listRow('yuvMatrix', 'YUV Color Space', '709', [['Rec. 709', '709']], hidden),
      listRow('yuvRange', 'YUV Color Range', 'Limited', plainChoices(['Limited']), hidden),
    ],
  },
  {
    name: 'Audio',
    rows: [
      listRow(
        'MonitoringDeviceName',
        'Audio Monitoring Device',
        'default',
        () =>
          deviceEntries(outputAudioDevices(), profile.read('MonitoringDeviceName')).map(
            ({ name, value }) => [name, value] as const,
          ),
        { keepsAnyValue: true },
      ),
      flagRow('DisableAudioDucking', 'Disable Windows audio ducking', false, hidden),
    ],
  },
  {
    name: 'Recording',
    rows: [
      textRow('fileNamePattern', 'Filename Formatting', '%CCYY-%MM-%DD %hh-%mm-%ss'),
      flagRow('OverwriteIfExists', 'Overwrite if file exists', false),
    ],
  },
  {
    name: 'Replay Buffer',
    rows: [
      textRow('RecRBPrefix', 'Replay Buffer Filename Prefix', 'Clip'),
      textRow('RecRBSuffix', 'Replay Buffer Filename Suffix'),
    ],
  },
  {
    name: 'Stream Delay',
    rows: [
      flagRow('DelayEnable', 'Enable', false, streaming),
      numberRow('DelaySec', 'Duration (Seconds)', 10, [1, 1800], {
        visible: form => form.flag('DelayEnable'),
        ...streaming,
      }),
      flagRow(
        'delayKeepOnReconnect',
        'Preserved cutoff point (increase delay) when reconnecting',
        true,
        { visible: form => form.flag('DelayEnable'), ...streaming },
      ),
    ],
  },
  {
    name: 'Automatically Reconnect',
    rows: [
      flagRow('reconnectOn', 'Enable', true, streaming),
      numberRow('reconnectWaitSec', 'Retry Delay (seconds)', 5, [1, 30], {
        visible: form => form.flag('reconnectOn'),
        ...streaming,
      }),
      numberRow('reconnectTries', 'Maximum Retries', 25, [1, 10_000], {
        visible: form => form.flag('reconnectOn'),
        ...streaming,
      }),
    ],
  },
  {
    name: 'Network',
    rows: [
      listRow('BindIP', 'Bind to IP', 'default', [['Default', 'default']], hidden),
      flagRow(
        'DynamicBitrate',
        'Dynamically change bitrate when dropping frames while streaming',
        false,
        hidden,
      ),
      flagRow('NewSocketLoopEnable', 'Enable new networking code', false, hidden),
      flagRow('LowLatencyEnable', 'Low latency mode', false, hidden),
    ],
  },
  {
    name: 'Media Files',
    rows: [flagRow('fileCaching', 'Enable media file caching', true, hidden)],
  },
  {
    name: 'Sources',
    rows: [
      flagRow(
        'browserGpu',
        'Enable Browser Source Hardware Acceleration (requires a restart)',
        true,
        hidden,
      ),
    ],
  },
]);

/** Not in the list of categories, but the studio reads and writes it all the same. */
export const virtualWebcam = new Form(profile, [
  {
    name: 'Untitled',
    rows: [
      textRow('OutputSelection', 'Virtual camera output selection'),
      numberRow('cameraOutputType', 'Virtual camera output type', 3, [1, 3]),
    ],
  },
]);
