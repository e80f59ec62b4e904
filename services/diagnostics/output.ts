import type { OutputSettingsRecord } from 'services/settings/output';
import type { SettingsValues, SettingsViews } from 'services/settings/settings-views';

const lowestBitrate = 2500;

/** As users count them. */
export const trackNumbers = [1, 2, 3, 4, 5, 6];

const nameEncoder = (id?: string) => (id === 'jim_nvenc' ? 'NVENC (New)' : id);

const describeReplayBuffer = (rows: SettingsValues[string]) => ({
  'Enable Replay Buffer': rows.RecRB,
  'Maximum Replay Time (Seconds)': rows.RecRBTime,
});

export function describeSimpleOutput(
  { mode, streaming }: OutputSettingsRecord,
  views: SettingsViews,
) {
  const rows = views.values.Output;
  return {
    Mode: mode,
    Streaming: {
      'Video Bitrate': streaming.bitrate,
      Encoder: nameEncoder(streaming.encoder),
      'Audio Bitrate': rows.ABitrate,
      'Enable Advanced Encoder Settings': rows.UseAdvanced,
      'Advanced Encoder Settings': {
        'Enforce Streaming Service Bitrate Limits': rows.EnforceBitrate,
        'Encoder Preset': streaming.preset,
        'Custom Encoder Settings': rows.x264Settings,
      },
    },
    Recording: {
      'Recording Path': rows.FilePath,
      'Generate File Name without Space': rows.FileNameWithoutSpace,
      'Recording Quality': rows.RecQuality,
      'Recording Format': rows.RecFormat,
      'Audio Encoder': rows.RecAEncoder,
      'Custom Muxer Settings': rows.MuxerCustom,
    },
    ReplayBuffer: describeReplayBuffer(rows),
  };
}

export function describeAdvancedOutput(
  { mode, streaming, recording }: OutputSettingsRecord,
  views: SettingsViews,
  useOptimizedProfile: boolean,
) {
  const rows = views.values.Output;
  return {
    Mode: mode,
    Streaming: {
      'Audio Track': views.streamTrack + 1,
      Encoder: nameEncoder(streaming.encoder),
      'Enforce Streaming Service Encoder Settings': rows.ApplyServiceSettings,
      'Rescale Output': streaming.rescaleOutput,
      'Rate Control': streaming.rateControl,
      Bitrate: streaming.bitrate,
      'Use Custom Buffer Size': rows.use_bufsize,
      'Buffer Size': rows.buffer_size,
      'Keyframe Interval': rows.keyint_sec,
      'CPU Usage Preset': rows.preset,
      Profile: rows.profile,
      Tune: rows.tune,
      'x264 Options': rows.x264opts,
      Other: {
        'Use Custom Resolution': streaming.hasCustomResolution,
        'Output Resolution': streaming.outputResolution,
        'Encoder Preset': streaming.preset,
        'Encoder Options': streaming.encoderOptions,
        'VOD Track': views.vodTrack + 1,
        'VOD Track Enabled': views.vodTrackEnabled,
      },
    },
    Recording: {
      Type: rows.RecType,
      'Recording Path': rows.RecFilePath,
      'Generate File Name without Space': rows.FileNameWithoutSpace,
      'Recording Format': rows.RecFormat,
      'Audio Track': rows.RecTracks,
      'Video Encoder': nameEncoder(rows.RecEncoder as string | undefined),
      'Audio Encoder': rows.RecAEncoder,
      'Rescale Output': rows.RecRescale,
      'Custom Muxer Settings': rows.MuxerCustom,
      'Automatic File Splitting': rows.RecSplitFile,
      'File Splitting Settings': {
        'Split By': rows.RecSplitFileType,
        'Split Time in Minutes': rows.RecSplitFileTime,
        'Reset Timestamps at the Beginning of Each Split File': rows.RecSplitFileResetTimestamps,
      },
      Other: {
        'Using Stream Encoder': recording.isSameAsStream,
        Encoder: nameEncoder(recording.encoder),
        'Rate Control': recording.rateControl,
        Bitrate: recording.bitrate,
        'Output Resolution': recording.outputResolution,
        'Audio Tracks': views.recordingTracks.map(track => track + 1).join(', '),
      },
    },
    Audio: Object.fromEntries(
      trackNumbers.flatMap(track => [
        [`Track ${track} - Audio Bitrate`, rows[`Track${track}Bitrate`]],
        [`Track ${track} - Audio Name`, rows[`Track${track}Name`]],
      ]),
    ),
    ReplayBuffer: describeReplayBuffer(rows),
    'Use Optimizaed Encoder Settings': useOptimizedProfile,
  };
}

export const findOutputProblems = ({ streaming, recording }: OutputSettingsRecord) =>
  Object.entries({ streaming, recording })
    .filter(([, { bitrate }]) => (bitrate ?? lowestBitrate) < lowestBitrate)
    .map(([output, { bitrate }]) => `Low ${output} bitrate: ${bitrate}`);
