import { storage } from 'services/core/storage';
import { getStart } from './broadcasts';
import type { Broadcast } from './data-api';

const storageKey = 'NewYoutubeBroadcasts';

export interface NewBroadcast {
  /** The user's id on YouTube. */
  accountId: string;
  title: string;
  /** In whole seconds, as YouTube keeps it. */
  startSecond: number;
  /** Missing until YouTube has answered, which may have made it all the same. */
  id?: string;
}

const getStartSecond = (broadcast: Broadcast) => Math.floor(getStart(broadcast) / 1000);

/** What the user has planned begins at a full minute, and a broadcast made for a start never does. */
export const isMadeAs = ({ title, startSecond }: NewBroadcast, broadcast: Broadcast) =>
  broadcast.snippet?.title === title && getStartSecond(broadcast) === startSecond;

/** YouTube makes none for a time that has passed. */
export const canStillCome = ({ startSecond }: NewBroadcast) => startSecond * 1000 > Date.now();

/**
 * The broadcasts that were made for a start, until their stream is live: viewers see them announced. They
 * are stored, as the studio can end, or the user log out, before YouTube has removed them.
 */
export class NewBroadcasts {
  private broadcasts = (storage.getRecord(storageKey)?.broadcasts ?? []) as NewBroadcast[];

  of(accountId: string | undefined) {
    return this.broadcasts.filter(broadcast => broadcast.accountId === accountId);
  }

  has(broadcast: NewBroadcast) {
    return this.broadcasts.includes(broadcast);
  }

  /** Before YouTube is asked for it. */
  add(accountId: string, description: Broadcast): NewBroadcast {
    const title = description.snippet?.title ?? '';
    const broadcast = { accountId, title, startSecond: getStartSecond(description) };
    this.keep([...this.broadcasts, broadcast]);
    return broadcast;
  }

  /** YouTube may keep another title than it was given. */
  noteAnswer(broadcast: NewBroadcast, { id, snippet }: Broadcast) {
    Object.assign(broadcast, { id, title: snippet?.title ?? broadcast.title });
    this.keep(this.broadcasts);
  }

  remove(broadcast: NewBroadcast) {
    this.keep(this.broadcasts.filter(one => one !== broadcast));
  }

  private keep(broadcasts: NewBroadcast[]) {
    this.broadcasts = broadcasts;
    storage.setItem(storageKey, JSON.stringify({ broadcasts }));
  }
}
