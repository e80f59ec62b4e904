/*
 * Keeps the picture filters of each owner and sends pictures and sizes through them in order.
 * `put` compares new states with the old entries by handle, so that unchanged filters keep what
 * they remember and edited ones hold on to their predecessor. The filters themselves are made on
 * first use, one for each view. Until the new ones have read their files, the former ones do the
 * work; after that they are closed.
 */
import type { FilterState, Handle } from 'engine/protocol';
import { isDeepEqual } from 'util/deep-equal';
import type { Picture } from '../compositor/bitmap';
import type { Compositor } from '../compositor/compositor';
import type { Drawing } from '../drawing/drawing';
import type { EngineTime, Tell } from '../parts';
import type { Surfaces } from '../pictures/surfaces';
import { chromaKey, colourCorrection, colourKey, lookUpTable, sharpness } from './colour-filters';
import { delay, videoDelay } from './delay-filter';
import type { CreateFilter, PictureFilter, Size } from './filter';
import { mask } from './mask-filter';
import { crop, scale, scroll } from './shape-filters';

/** Types that aren't listed change the sound. */
const kinds: Record<string, CreateFilter> = {
  async_delay_filter: videoDelay,
  chroma_key_filter: chromaKey,
  clut_filter: lookUpTable,
  color_filter: colourCorrection,
  color_key_filter: colourKey,
  crop_filter: crop,
  gpu_delay: delay,
  mask_filter: mask,
  scale_filter: scale,
  scroll_filter: scroll,
  sharpness_filter: sharpness,
};

interface Entry {
  state: FilterState;
  /** One for each canvas that shows the owner: some remember what they have seen. */
  filters: Map<string, PictureFilter>;
  /** As it was before an edit: it works as long as this one opens its file. */
  former: Entry | null;
}

/**
 * An entry that hasn't been used yet counts as opening, since nothing shows that it works.
 */
const isOpening = ({ filters }: Entry) =>
  filters.size === 0 || [...filters.values()].some(filter => filter.isOpening);

function close(entry: Entry) {
  for (const filter of entry.filters.values()) filter.close?.();
  entry.filters.clear();
  if (entry.former) close(entry.former);
  entry.former = null;
}

/** The picture filters of all inputs and scenes. */
export class Filters {
  /** By the object that they belong to, in their order. */
  private readonly entries = new Map<Handle, Entry[]>();

  constructor(
    private readonly compositor: Compositor,
    private readonly surfaces: Surfaces,
    private readonly drawing: Drawing,
    private readonly tell: Tell,
  ) {}

  put(owner: Handle, states: readonly FilterState[]) {
    const before = this.entries.get(owner) ?? [];
    const entries = states
      .filter(({ type, enabled }) => enabled && type in kinds)
      .map(state => {
        const same = before.find(entry => entry.state.handle === state.handle);
        // Equal settings keep the entry itself, so a delay, for instance, doesn't lose its stored
        // pictures when another filter of the owner is edited.
        if (same && isDeepEqual(same.state.settings, state.settings)) return same;
        return { state, filters: new Map<string, PictureFilter>(), former: takeFormer(same) };
      });
    // Former entries are still in use and must survive this round. The rest is closed: removed or
    // disabled filters, and edits that were replaced before they worked.
    const kept = new Set([...entries, ...entries.map(({ former }) => former)]);
    for (const entry of before) if (!kept.has(entry)) close(entry);
    // No empty list is stored, so `has` is true only for owners with a filter to apply.
    if (entries.length > 0) this.entries.set(owner, entries);
    else this.entries.delete(owner);
  }

  drop(owner: Handle) {
    this.put(owner, []);
  }

  has(owner: Handle): boolean {
    return this.entries.has(owner);
  }

  /** `view` tells apart the pictures that one owner has for several canvases. */
  apply(owner: Handle, view: string, picture: Picture, time: EngineTime): Picture {
    let result = picture;
    for (const entry of this.entries.get(owner) ?? []) {
      result = this.filter(entry, view).apply(result, {
        time,
        // Handle, view and name together keep filters and canvases from drawing over each other's
        // targets.
        surface: (width, height, name = '') =>
          this.surfaces.get(`filter ${entry.state.handle} ${view} ${name}`, width, height),
      });
    }
    return result;
  }

  size(owner: Handle, size: Size): Size {
    if (!(size.width > 0 && size.height > 0)) return size;
    const entries = this.entries.get(owner) ?? [];
    // Each filter gets the size that the one before it gives. This asks the filters of the view
    // with the empty name and makes them if need be.
    return entries.reduce((result, entry) => this.filter(entry, '').size?.(result) ?? result, size);
  }

  close() {
    for (const owner of [...this.entries.keys()]) this.drop(owner);
  }

  private filter(entry: Entry, view: string): PictureFilter {
    const { state, filters } = entry;
    let filter = filters.get(view);
    if (!filter) {
      const { compositor, drawing } = this;
      const warn = (message: string) =>
        this.tell({ report: 'log', level: 'warn', message: `${state.name}: ${message}` });
      filter = kinds[state.type](state.settings, { compositor, drawing, warn });
      filters.set(view, filter);
    }
    const former = entry.former?.filters.get(view);
    // A view that the former entry never served has nothing to fall back on and gets the new
    // filter at once.
    if (former && filter.isOpening) return former;
    // The former entry is shared by the views, so it goes only when none of the new filters made
    // so far is still opening.
    if (entry.former && !isOpening(entry)) {
      close(entry.former);
      entry.former = null;
    }
    return filter;
  }
}

/** Of an edit that never came to work, the one before it. */
function takeFormer(entry: Entry | undefined): Entry | null {
  if (!entry?.former || !isOpening(entry)) return entry ?? null;
  const { former } = entry;
  // Detached first, because `put` closes the abandoned entry, and `close` would take its former
  // one along. After edits A, B and C with B still opening, C gets A and B is closed.
  entry.former = null;
  return former;
}
