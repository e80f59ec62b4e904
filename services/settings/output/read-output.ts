import {
  findSetting,
  findSettingValue,
  findValidListValue,
  type ObsFormSection,
} from '../form-sections';
import type { SettingsState } from '../settings-views';
import { EEncoderFamily, obsEncoderToEncoderFamily } from './encoders';
import type {
  EFileFormat,
  OutputMode,
  OutputSettingsRecord,
  RecordingEncoderSettings,
  StreamingEncoderSettings,
} from './records';

/** The rows of one section. Who asks knows the kind of value that a row holds. */
function readSection(sections: ObsFormSection[] = [], section: string) {
  return {
    value: <Value = string>(name: string) => findSettingValue(sections, section, name) as Value,
    choice: <Value = string>(name: string) => findValidListValue(sections, section, name) as Value,
    options: (name: string) => findSetting(sections, section, name)?.options,
  };
}

/** Every section that has a say in streams, recordings and replays. */
export function readSections({ Output, Video, Advanced }: SettingsState) {
  return {
    mode: readSection(Output?.formData, 'Untitled').value<OutputMode>('Mode'),
    video: readSection(Video?.formData, 'Untitled'),
    streaming: readSection(Output?.formData, 'Streaming'),
    recording: readSection(Output?.formData, 'Recording'),
    replayBuffer: readSection(Output?.formData, 'Replay Buffer'),
    delay: readSection(Advanced?.formData, 'Stream Delay'),
    files: readSection(Advanced?.formData, 'Recording'),
    replayFiles: readSection(Advanced?.formData, 'Replay Buffer'),
  };
}

type Sections = ReturnType<typeof readSections>;

export function readOutputSettings(state: SettingsState): OutputSettingsRecord {
  const sections = readSections(state);
  const { mode, video, replayBuffer } = sections;
  const streaming = readStreaming(sections);
  return {
    mode,
    inputResolution: video.value('Base'),
    framerate: {
      type: video.value('FPSType'),
      common: video.value('FPSCommon'),
      integer: video.value('FPSInt'),
      fracNum: video.value('FPSNum'),
      fracDen: video.value('FPSDen'),
    },
    streaming,
    recording: readRecording(sections, streaming),
    replayBuffer: { enabled: replayBuffer.value('RecRB'), time: replayBuffer.value('RecRBTime') },
  };
}

function readStreaming({ streaming, video }: Sections): StreamingEncoderSettings {
  const encoder = obsEncoderToEncoderFamily(
    streaming.value<string>('Encoder') || streaming.value('StreamEncoder'),
  );
  const presetRows =
    encoder === EEncoderFamily.amd
      ? ['QualityPreset', 'AMDPreset']
      : ['preset', 'Preset', 'NVENCPreset', 'QSVPreset', 'target_usage'];
  const outputResolution = streaming.value<string>('RescaleRes') || video.value('Output');
  return {
    encoder,
    preset: presetRows.map(name => streaming.choice(name)).find(preset => preset !== undefined),
    bitrate: streaming.value<number>('bitrate') || streaming.value<number>('VBitrate'),
    outputResolution,
    encoderOptions: streaming.value<string>('x264Settings') || streaming.value('x264opts'),
    rescaleOutput: streaming.value('Rescale'),
    hasCustomResolution:
      video.options('Output')?.every(({ value }) => value !== outputResolution) ?? false,
    rateControl: streaming.value('rate_control'),
  };
}

/** What the simple mode's qualities come to, roughly. */
const qualityBitrates: Record<string, number> = { Small: 15_000, HQ: 30_000, Lossless: 80_000 };

function readRecording(
  { mode, recording, video }: Sections,
  stream: StreamingEncoderSettings,
): RecordingEncoderSettings {
  const isAdvanced = mode === 'Advanced';
  const quality = recording.choice('RecQuality');
  const isSameAsStream = isAdvanced
    ? recording.value('RecEncoder') === 'none'
    : quality === 'Stream';
  return {
    path: recording.value(isAdvanced ? 'RecFilePath' : 'FilePath'),
    format: recording.choice<EFileFormat>('RecFormat'),
    encoder: obsEncoderToEncoderFamily(recording.value('RecEncoder')),
    outputResolution: recording.value<string>('RecRescaleRes') || video.value('Output'),
    bitrate: isAdvanced ? recording.value<number>('Recbitrate') : qualityBitrates[quality],
    rateControl: recording.value('Recrate_control'),
    isSameAsStream,
    ...(isSameAsStream && { bitrate: stream.bitrate, encoder: stream.encoder }),
    ...(isSameAsStream && isAdvanced && { rateControl: stream.rateControl }),
  };
}
