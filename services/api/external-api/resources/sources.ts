import { Inject, ServiceHelper } from 'services/core';
import * as internal from 'services/sources';
import { Fallback, Singleton } from '../markers';

@ServiceHelper('SourcesService')
export class Source {
  @Fallback() private readonly source: internal.Source;

  constructor(sourceId: string) {
    this.source = new internal.Source(sourceId);
  }

  isDestroyed(): boolean {
    return this.source.isDestroyed();
  }

  getModel() {
    return this.source.getModel();
  }
}

@Singleton()
export class SourcesService {
  @Fallback() @Inject() private sourcesService!: internal.SourcesService;

  getSource(sourceId: string): Source | null {
    return this.sourcesService.views.getSource(sourceId) && new Source(sourceId);
  }

  setMuted(id: string, muted: boolean) {
    if (!this.getSource(id)) throw new Error(`There is no source with the id "${id}"`);
    this.sourcesService.setMuted(id, muted);
  }
}
