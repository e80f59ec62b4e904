import { Inject, ServiceHelper } from 'services/core';
import { FromRecord } from 'services/core/from-record';
import { $t } from 'services/i18n';
import type { Source, SourceState, SourcesService } from 'services/sources';
import { getDefined } from 'util/defined';
import type { AudioService } from './index';
import type { AudioSettings, AudioSourceState, FaderDetails } from './records';

/** A source as the mixer sees it. */
@ServiceHelper('AudioService')
export class AudioSource implements Readonly<AudioSettings> {
  @Inject() private audioService!: AudioService;
  @Inject() private sourcesService!: SourcesService;

  @FromRecord('state') readonly fader!: FaderDetails;
  @FromRecord('state') readonly isControlledViaObs!: boolean;
  @FromRecord('state') readonly audioMixers!: number;
  @FromRecord('state') readonly monitoringType!: number;
  @FromRecord('state') readonly forceMono!: boolean;
  @FromRecord('state') readonly syncOffset!: number;
  @FromRecord('state') readonly mixerHidden!: boolean;
  @FromRecord('sourceState') readonly name!: string;
  @FromRecord('sourceState') readonly type!: string;
  @FromRecord('sourceState') readonly muted!: boolean;
  @FromRecord('sourceState') readonly forceMuted!: boolean;
  @FromRecord('sourceState') readonly channel?: number;

  constructor(readonly sourceId: string) {}

  get state(): AudioSourceState {
    return this.audioService.state.audioSources[this.sourceId];
  }

  get sourceState(): SourceState | undefined {
    return this.sourcesService.views.getSource(this.sourceId)?.state;
  }

  get source(): Source {
    return getDefined(this.sourcesService.views.getSource(this.sourceId));
  }

  get monitoringOptions() {
    return [
      { value: 0, label: $t('Monitor Off') },
      { value: 1, label: $t('Monitor Only (mute output)') },
      { value: 2, label: $t('Monitor and Output') },
    ];
  }

  isDestroyed(): boolean {
    return !this.state;
  }

  /** Tracks count from 0 here. */
  isOn(track: number): boolean {
    return ((this.audioMixers >> track) & 1) === 1;
  }

  getModel(): SourceState & AudioSourceState {
    return { ...this.source.state, ...this.state };
  }

  setSettings(patch: Partial<AudioSettings>) {
    this.audioService.setSettings(this.sourceId, patch);
  }

  setDeflection(deflection: number) {
    this.audioService.setFader(this.sourceId, { deflection });
  }

  setMul(mul: number) {
    this.audioService.setFader(this.sourceId, { mul });
  }

  setHidden(mixerHidden: boolean) {
    this.setSettings({ mixerHidden });
  }

  setMuted(muted: boolean) {
    this.sourcesService.setMuted(this.sourceId, muted);
  }
}
