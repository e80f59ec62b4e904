import { Inject } from 'services/core';
import type { GuestCamService } from 'services/guest-cam';
import { Node } from './node';

/** Collections of earlier versions have neither. */
interface GuestCamData {
  videoSourceId?: string;
  audioSourceId?: string;
}

/** The webcam and the microphone that guests get. */
export class GuestCamNode extends Node<GuestCamData> {
  readonly schemaVersion = 1;

  @Inject() private guestCamService!: GuestCamService;

  async save() {
    const { videoSource, audioSource } = this.guestCamService.views;
    this.data = { videoSourceId: videoSource?.sourceId, audioSourceId: audioSource?.sourceId };
  }

  async load() {
    const { videoSourceId, audioSourceId } = this.data;
    if (videoSourceId) this.guestCamService.setVideoSource(videoSourceId);
    if (audioSourceId) this.guestCamService.setAudioSource(audioSourceId);
  }
}
