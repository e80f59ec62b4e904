import type { Change } from '../protocol';
import { exchangeHold } from './engine-object';
import { figures } from './figures';
import { findFilterType } from './filter-types';
import type { Input } from './input';
import { journal, type Recorded } from './journal';
import { asInput, Scene } from './scene';
import { findSourceType } from './source-types';
import type { Transition } from './transition';

/** What can be on a channel: the program's transition, a scene, an input with sound. */
export type Showable = Input | Transition;

const channelCount = 6;

class Outputs implements Recorded {
  readonly channels: (Showable | null)[] = Array(channelCount).fill(null);
  readonly backstage = new Set<Showable>();
  multipleRendering = false;

  toChange(): Change {
    return {
      op: 'put-global',
      state: {
        channels: this.channels.map(object => object?.handle ?? null),
        backstage: [...this.backstage].map(({ handle }) => handle),
        multipleRendering: this.multipleRendering,
      },
    };
  }
}

const outputs = new Outputs();
journal.add(outputs);

const asShowable = (object: Showable | Scene): Showable =>
  object instanceof Scene ? asInput(object) : object;

export const Global = {
  /** Nothing here speaks to the user, so the language changes nothing. */
  locale: 'en-US',

  /** True renders stream and recording apart, by the items' `streamVisible` and `recordingVisible`. */
  get multipleRendering(): boolean {
    return outputs.multipleRendering;
  },
  set multipleRendering(apart: boolean) {
    outputs.multipleRendering = !!apart;
    journal.touch(outputs);
  },

  /** Frames that were composed too late, since the engine was first started. */
  get laggedFrames(): number {
    return figures.laggedFrames;
  },
  get totalFrames(): number {
    return figures.totalFrames;
  },

  /** Channel 0 is the program; 1 to 5 are always heard. */
  setOutputSource(channel: number, source?: Showable | Scene | null) {
    if (!(channel in outputs.channels)) return;
    const object = source ? asShowable(source) : null;
    exchangeHold(outputs.channels[channel], object);
    outputs.channels[channel] = object;
    journal.touch(outputs);
  },

  outputObjectOn(channel: number): Showable | null {
    return outputs.channels[channel] ?? null;
  },

  /** What is backstage is rendered although it is on no channel, so that a display can show it. */
  addToBackstage(source: Showable | Scene) {
    const object = source && asShowable(source);
    if (!object || outputs.backstage.has(object)) return;
    object.hold();
    outputs.backstage.add(object);
    journal.touch(outputs);
  },

  removeFromBackstage(source: Showable | Scene) {
    const object = source && asShowable(source);
    if (!object || !outputs.backstage.delete(object)) return;
    journal.touch(outputs);
    object.letGo();
  },

  /** 1 video, 2 audio, 4 asynchronous; 0 for a type that doesn't exist. */
  getOutputFlagsFromId(type: string): number {
    return (findFilterType(type) ?? findSourceType(type))?.flags ?? 0;
  },
};
