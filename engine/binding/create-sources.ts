import type { Size } from 'util/cover-box';
import type { Settings } from '../protocol';
import { Filter } from './filter';
import { findFilterType } from './filter-types';
import { Input, type TimePair } from './input';
import { findSourceType } from './source-types';

interface FilterRecord {
  name: string;
  type: string;
  settings?: Settings | null;
  enabled?: boolean | null;
  /** Both are the studio's own. */
  visible?: boolean | null;
  displayType?: string | null;
}

export interface SourceRecord {
  name: string;
  type: string;
  muted?: boolean | null;
  settings?: Settings | null;
  volume?: number | null;
  syncOffset?: TimePair | null;
  deinterlaceMode?: number | null;
  deinterlaceFieldOrder?: number | null;
  /** As an earlier input had it. */
  lastSize?: Size | null;
  filters?: FilterRecord[] | null;
}

/**
 * Many inputs in one call. One of an unknown type is left out, and so is such a filter: an error would
 * end the load of a whole collection.
 */
export function createSources(records: SourceRecord[]): Input[] {
  return records.flatMap(record => {
    const type = findSourceType(record.type);
    if (!type) return [];
    const input = new Input(record.name, type, record.settings);
    input.muted = record.muted ?? false;
    input.volume = record.volume ?? 1;
    if (record.syncOffset) input.syncOffset = record.syncOffset;
    input.deinterlaceMode = record.deinterlaceMode ?? 0;
    input.deinterlaceFieldOrder = record.deinterlaceFieldOrder ?? 0;
    input.lastSize = record.lastSize ?? undefined;
    for (const filter of record.filters ?? []) addFilter(input, filter);
    return [input];
  });
}

function addFilter(input: Input, { name, type, settings, enabled }: FilterRecord) {
  const filterType = findFilterType(type);
  if (!filterType) return;
  const filter = new Filter(name, filterType, settings);
  filter.enabled = enabled ?? true;
  input.addFilter(filter);
  filter.release();
}
