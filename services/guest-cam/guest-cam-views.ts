import { E_AUDIO_CHANNELS } from 'services/audio/records';
import { Inject, ViewHandler } from 'services/core';
import { getCaptureTypes } from 'services/hardware/capture-types';
import { getAddress } from 'services/hosts';
import type { SourcesService } from 'services/sources';
import { connectorType, type GuestCamState } from './records';

export class GuestCamViews extends ViewHandler<GuestCamState> {
  @Inject() private sourcesService!: SourcesService;

  get videoSourceId() {
    return this.state.videoSourceId;
  }

  get audioSourceId() {
    return this.state.audioSourceId;
  }

  get screenshareSourceId() {
    return this.state.screenshareSourceId;
  }

  get videoSource() {
    return this.sourcesService.views.getSource(this.videoSourceId);
  }

  get audioSource() {
    return this.sourcesService.views.getSource(this.audioSourceId);
  }

  get screenshareSource() {
    return this.sourcesService.views.getSource(this.screenshareSourceId);
  }

  get defaultVideoSource() {
    return this.sourcesService.views.getSourcesByType(getCaptureTypes().camera).at(0);
  }

  get defaultAudioSource() {
    const sources = this.sourcesService.views;
    const { INPUT_1, INPUT_2, INPUT_3 } = E_AUDIO_CHANNELS;
    const global = [INPUT_1, INPUT_2, INPUT_3].map(channel => sources.getSourceByChannel(channel));
    return global.find(Boolean) ?? sources.getSourcesByType(getCaptureTypes().microphone).at(0);
  }

  /** Those in which guests can play. */
  get sources() {
    return this.sourcesService.views.getSourcesByType(connectorType);
  }

  /** The first of them takes the calls that are about no guest. */
  get source() {
    return this.sources.at(0);
  }

  get sourceId() {
    return this.source?.sourceId;
  }

  get inviteUrl() {
    return getAddress('guestJoin', `/j/${this.state.inviteHash}`);
  }

  get vacantSources() {
    return this.sources.filter(({ sourceId }) => !this.getGuestBySourceId(sourceId));
  }

  getGuestByStreamId(streamId: string) {
    return this.state.guests.find(({ remoteProducer }) => remoteProducer.streamId === streamId);
  }

  getGuestBySourceId(sourceId: string) {
    return this.state.guests.find(guest => guest.sourceId === sourceId);
  }
}
