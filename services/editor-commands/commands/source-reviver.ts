import { SourcesNode } from 'services/scene-collections/nodes/sources';
import type { Source } from 'services/sources';

/** Keeps a source as a collection's file would, and makes it again under the same id. */
export class SourceReviver extends SourcesNode {
  constructor(private readonly source: Source) {
    super();
  }

  override getItems() {
    return [this.source];
  }

  override async load() {
    const { sourcesService } = this;
    const { sourceId, channel, name } = this.source;
    if (sourcesService.views.getSource(sourceId)) return;
    if (channel && sourcesService.views.getSourceByChannel(channel)) {
      throw new Error(`Another device has taken the place of "${name}"`);
    }
    // They tell of the collection's load.
    const { missingInputs } = sourcesService;
    await super.load();
    sourcesService.missingInputs = missingInputs;
  }
}
