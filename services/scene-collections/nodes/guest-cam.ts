import { Inject } from 'services/core';
import type { GuestCamService } from 'services/guest-cam';
import type { Source } from 'services/sources';
import { Node } from './node';

/** A default is left out: a collection in which the user chose nothing must not count as changed. */
interface GuestCamData {
  videoSourceId?: string;
  audioSourceId?: string;
}

/** The webcam and the microphone that guests get. */
export class GuestCamNode extends Node<GuestCamData> {
  readonly schemaVersion = 1;

  @Inject() private guestCamService!: GuestCamService;

  async save() {
    const { views } = this.guestCamService;
    this.data = {
      videoSourceId: chosen(views.videoSource, views.defaultVideoSource),
      audioSourceId: chosen(views.audioSource, views.defaultAudioSource),
    };
  }

  async load() {
    const { guestCamService: service, data } = this;
    const { defaultVideoSource, defaultAudioSource } = service.views;
    service.setVideoSource(data.videoSourceId ?? defaultVideoSource?.sourceId ?? '');
    service.setAudioSource(data.audioSourceId ?? defaultAudioSource?.sourceId ?? '');
  }
}

const chosen = (source: Source | null, byDefault: Source | undefined) =>
  source?.sourceId === byDefault?.sourceId ? undefined : source?.sourceId;
