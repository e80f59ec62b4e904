import { ViewHandler } from 'services/core';
import { $t } from 'services/i18n';
import type { ObsFormValue } from './form-fields';
import { findSettingValue, type ObsFormSection } from './form-sections';

export enum ESettingsCategoryType {
  Untabbed = 0,
  Tabbed = 1,
}

export interface SettingsCategoryData {
  type: ESettingsCategoryType;
  formData: ObsFormSection[];
}

/** By the name of the category. */
export type SettingsState = Record<string, SettingsCategoryData | undefined>;

export type SettingsValues = Record<string, Record<string, ObsFormValue | undefined>>;

const trackCount = 6;

export class SettingsViews extends ViewHandler<SettingsState> {
  /** By category and row. */
  get values(): SettingsValues {
    const categories = Object.keys(this.state).map(name => [name, this.getValues(name)] as const);
    return Object.fromEntries(categories.filter(([, values]) => Object.keys(values).length > 0));
  }

  get isSimpleOutputMode(): boolean {
    return this.output.Mode === 'Simple';
  }

  get isAdvancedOutput(): boolean {
    return this.state.Output?.type === ESettingsCategoryType.Tabbed;
  }

  /** Tracks count from 0 here. */
  get streamTrack(): number {
    return this.isAdvancedOutput ? Number(this.output.TrackIndex) - 1 : 0;
  }

  get vodTrackEnabled(): boolean {
    return this.output.VodTrackEnabled === true;
  }

  get vodTrack(): number {
    if (!this.vodTrackEnabled) return 0;
    return this.isAdvancedOutput ? Number(this.output.VodTrackIndex) - 1 : 1;
  }

  get recordingTracks(): number[] {
    if (!this.isAdvancedOutput) return [0];
    return this.audioTracks.flatMap((isRecorded, track) => (isRecorded ? [track] : []));
  }

  /** Whether each track is recorded, as 1 or 0. */
  get audioTracks(): number[] {
    if (!this.isAdvancedOutput) return [];
    const tracks = Math.round(Number(this.output.RecTracks));
    return Array.from({ length: trackCount }, (_, track) => (tracks >> track) & 1);
  }

  get recFormat() {
    return this.isAdvancedOutput ? this.output.RecFormat : undefined;
  }

  /** No recording and no replay buffer would start: an flv file holds one track. */
  get recordsTooManyTracks(): boolean {
    return this.recFormat === 'flv' && this.recordingTracks.length > 1;
  }

  get recPath() {
    return this.output.RecFilePath;
  }

  get streamPlatform() {
    return this.getValues('Stream').service;
  }

  get advancedAudioSettings(): ObsFormSection | undefined {
    return this.state.Advanced?.formData.find(({ nameSubCategory }) => nameSubCategory === 'Audio');
  }

  get hasHDRSettings(): boolean {
    return this.colorFormat === 'P010' || this.colorFormat === 'I010';
  }

  get recommendedColorSpaceWarnings(): string | undefined {
    const { colorFormat } = this;
    if (!colorFormat || colorFormat === 'NV12' || this.hasHDRSettings) return undefined;
    return $t(
      'You have selected %{colorFormat} as Color Format. Formats other than NV12 and P010 are commonly used for recording, and might incur high CPU usage or the streaming platform might not support it. Go to Settings -> Advanced -> Video to review.',
      { colorFormat },
    );
  }

  private get colorFormat() {
    const sections = this.state.Advanced?.formData ?? [];
    return findSettingValue(sections, 'Video', 'ColorFormat') as string | undefined;
  }

  private get output() {
    return this.getValues('Output');
  }

  private getValues(category: string): Record<string, ObsFormValue | undefined> {
    const fields = this.state[category]?.formData.flatMap(({ parameters }) => parameters) ?? [];
    return Object.fromEntries(fields.map(({ name, value }) => [name, value]));
  }
}
