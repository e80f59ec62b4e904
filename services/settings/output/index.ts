import { Inject, Service } from 'services/core';
import type { ObsFormValue, SettingsService } from 'services/settings';
import type { VideoSettingsService } from 'services/video-settings';
import { EObsSimpleEncoder, encoderFieldsMap, toAdvancedEncoder } from './encoders';
import { readOutputSettings, readSections } from './read-output';
import type {
  OutputSettingsPatch,
  OutputSettingsRecord,
  RecordingEncoderSettings,
  ReplayBufferSettings,
  StreamingEncoderSettings,
} from './records';

export * from './encoders';
export * from './records';

const qualityNumbers: Record<string, number> = { Stream: 0, Small: 1, HQ: 2, Lossless: 3 };

/** The engine's output settings as typed records, whichever mode names their rows. */
export class OutputSettingsService extends Service {
  @Inject() private settingsService!: SettingsService;
  @Inject() private videoSettingsService!: VideoSettingsService;

  getSettings(): OutputSettingsRecord {
    return readOutputSettings(this.settingsService.state);
  }

  /** Writes row by row: the mode and the encoder decide which rows there are after them. */
  setSettings({ mode, inputResolution, streaming, recording, replayBuffer }: OutputSettingsPatch) {
    this.write('Mode', mode || undefined);
    if (inputResolution) {
      const [width, height] = inputResolution.split('x').map(Number);
      this.videoSettingsService.setSettings({ baseWidth: width, baseHeight: height }, 'horizontal');
    }
    if (streaming) this.writeStreaming(streaming);
    if (recording) this.writeRecording(recording);
    if (replayBuffer) this.setReplayBufferSettings(replayBuffer);
  }

  setReplayBufferSettings({ enabled, time }: Partial<ReplayBufferSettings>) {
    this.write('RecRB', enabled);
    this.write('RecRBTime', time);
  }

  getStreamingSettings() {
    const { streaming, recording } = this.sections;
    const common = {
      videoEncoder: toAdvancedEncoder(this.getSettings().streaming.encoder),
      enableTwitchVOD: streaming.value<boolean>('VodTrackEnabled'),
    };
    if (this.isAdvanced) {
      return {
        ...common,
        enforceServiceBitrate: streaming.value<boolean>('ApplyServiceSettings'),
        twitchTrack: 3,
        rescaling: recording.value<boolean>('RecRescale'),
      };
    }
    return {
      ...common,
      enforceServiceBitrate: streaming.value<boolean>('EnforceBitrate'),
      useAdvanced: streaming.value<boolean>('UseAdvanced'),
      customEncSettings: streaming.value('x264Settings'),
    };
  }

  getRecordingSettings() {
    return {
      ...this.readRecordingFiles(),
      videoEncoder: this.recordingEncoder,
      ...(this.isAdvanced ? this.readAdvancedEncoding() : this.readSimpleEncoding()),
    };
  }

  getReplayBufferSettings() {
    const { replayFiles, replayBuffer } = this.sections;
    const { mixer, useStreamEncoders } = this.readAdvancedEncoding();
    return {
      ...this.readRecordingFiles(),
      prefix: replayFiles.value('RecRBPrefix'),
      suffix: replayFiles.value('RecRBSuffix'),
      duration: replayBuffer.value<number>('RecRBTime'),
      useStreamEncoders,
      ...(this.isAdvanced && { mixer }),
    };
  }

  getSimpleRecordingSettings() {
    return {
      ...this.readRecordingFiles(),
      ...this.readSimpleEncoding(),
      path: this.sections.recording.value('FilePath'),
      encoder: this.recordingEncoder,
    };
  }

  getAdvancedRecordingSettings() {
    return {
      ...this.readRecordingFiles(),
      ...this.readAdvancedEncoding(),
      path: this.sections.recording.value('RecFilePath'),
      encoder: this.recordingEncoder,
    };
  }

  convertEncoderToNewAPI(encoder: string) {
    return encoder === EObsSimpleEncoder.x264_lowcpu ? encoder : toAdvancedEncoder(encoder);
  }

  private get sections() {
    return readSections(this.settingsService.state);
  }

  private get isAdvanced() {
    return this.sections.mode === 'Advanced';
  }

  private get recordingEncoder() {
    return toAdvancedEncoder(this.getSettings().recording.encoder);
  }

  private readRecordingFiles() {
    const { recording, files, replayFiles, delay } = this.sections;
    const { path, format } = this.getSettings().recording;
    return {
      path,
      format,
      overwrite: files.value<boolean>('OverwriteIfExists'),
      noSpace: recording.value<boolean>('FileNameWithoutSpace'),
      prefix: replayFiles.value('RecRBPrefix'),
      suffix: replayFiles.value('RecRBSuffix'),
      duration: delay.value<number>('DelaySec'),
    };
  }

  private readSimpleEncoding() {
    const { recording } = this.sections;
    return {
      quality: qualityNumbers[recording.value('RecQuality')] ?? qualityNumbers.HQ,
      lowCPU: recording.value('RecEncoder') === EObsSimpleEncoder.x264_lowcpu,
    };
  }

  private readAdvancedEncoding() {
    const { recording } = this.sections;
    return {
      mixer: recording.value<number>('RecTracks'),
      rescaling: recording.value<boolean>('RecRescale'),
      useStreamEncoders: recording.value('RecEncoder') === 'none',
    };
  }

  private writeStreaming(streaming: Partial<StreamingEncoderSettings>) {
    const { encoder, outputResolution, preset, encoderOptions, rescaleOutput, bitrate } = streaming;
    const family = encoder || this.getSettings().streaming.encoder;
    const fields = family && encoderFieldsMap[family];
    this.write(this.isAdvanced ? 'Encoder' : 'StreamEncoder', toAdvancedEncoder(encoder));
    if (outputResolution) this.settingsService.setSettingValue('Video', 'Output', outputResolution);
    if (fields && preset) this.write(fields.preset, preset);
    if (fields?.encoderOptions) this.write(fields.encoderOptions, encoderOptions);
    this.write('Rescale', rescaleOutput);
    this.write(this.isAdvanced ? 'bitrate' : 'VBitrate', bitrate);
  }

  private writeRecording({ format, path, encoder, bitrate }: Partial<RecordingEncoderSettings>) {
    this.write('RecFormat', format || undefined);
    this.write(this.isAdvanced ? 'RecFilePath' : 'FilePath', path || undefined);
    this.write('RecEncoder', toAdvancedEncoder(encoder));
    this.write('Recbitrate', bitrate || undefined);
  }

  /** Without a value the row stays as it is. */
  private write(row: string, value: ObsFormValue | undefined) {
    if (value === undefined || value === null) return;
    this.settingsService.setSettingValue('Output', row, value);
  }
}
