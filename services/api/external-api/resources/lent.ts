// The resources in which nothing differs for other programs.

import type * as audio from 'services/audio';
import { getResource, Inject, ServiceHelper } from 'services/core';
import { Fallback, Singleton } from '../markers';

@ServiceHelper('AudioService')
export class AudioSource {
  @Fallback() private readonly audioSource: audio.AudioSource;

  constructor(sourceId: string) {
    this.audioSource = getResource(`AudioSource${JSON.stringify([sourceId])}`);
  }

  isDestroyed(): boolean {
    return this.audioSource.isDestroyed();
  }
}

@Singleton()
export class AudioService {
  @Fallback() @Inject() protected audioService!: object;
}

@Singleton()
export class CustomizationService {
  @Fallback() @Inject() protected customizationService!: object;
}

@Singleton()
export class NotificationsService {
  @Fallback() @Inject() protected notificationsService!: object;
}

@Singleton()
export class PerformanceService {
  @Fallback() @Inject() protected performanceService!: object;
}

@Singleton()
export class SelectionService {
  @Fallback() @Inject() protected selectionService!: object;
}

@Singleton()
export class StreamingService {
  @Fallback() @Inject() protected streamingService!: object;
}

@Singleton()
export class TransitionsService {
  @Fallback() @Inject() protected transitionsService!: object;
}
