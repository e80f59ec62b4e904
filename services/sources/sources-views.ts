import { ViewHandler } from 'services/core';
import { suggestName } from 'util/suggest-name';
import type { SourcesState } from './records';
import { Source } from './source';

export class SourcesViews extends ViewHandler<SourcesState> {
  get sources(): Source[] {
    return this.getSources();
  }

  get temporarySources(): Source[] {
    return Object.keys(this.state.temporarySources).map(id => new Source(id));
  }

  getSources(): Source[] {
    return Object.keys(this.state.sources).map(id => new Source(id));
  }

  /** Temporary ones as well. */
  getSource(id: string): Source | null {
    return this.state.sources[id] || this.state.temporarySources[id] ? new Source(id) : null;
  }

  getSourceByChannel(channel: number): Source | null {
    return this.getSources().find(source => source.channel === channel) ?? null;
  }

  /** By the id of each device that is always heard. */
  getSoundChannels(): Record<string, number> {
    return Object.fromEntries(
      this.getSources().flatMap(({ sourceId, channel }) => (channel ? [[sourceId, channel]] : [])),
    );
  }

  /** The device that is here on the channel of another collection's device. */
  getCounterpart(id: string, soundChannels: Record<string, number>): Source | undefined {
    return this.getSources().find(({ channel }) => channel && channel === soundChannels[id]);
  }

  getSourcesByName(name: string): Source[] {
    return this.getSources().filter(source => source.name === name);
  }

  getSourcesByType(type: string): Source[] {
    return this.getSources().filter(source => source.type === type);
  }

  /** A name that no source has, and so no scene either. */
  suggestName(name: string): string {
    return name && suggestName(name, taken => this.getSourcesByName(taken).length > 0);
  }
}
