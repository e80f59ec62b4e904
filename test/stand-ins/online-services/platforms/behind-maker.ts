import type { Account, Platform } from '../account';
import { demand } from '../replies';
import type { ReceivedRequest } from '../request';
import type { Routes, Service } from '../server';

interface Broadcast {
  id: string;
  key: string;
  /** The form with which it was started. */
  settings: Record<string, string>;
  hasEnded: boolean;
}

/** A platform whose own server only has pages: a studio goes live there through the maker's API. */
export abstract class PlatformBehindMaker implements Service {
  readonly broadcasts: Broadcast[] = [];
  /** Of its site, once that listens. */
  origin = '';
  abstract readonly routes: Routes;
  abstract readonly makerRoutes: Routes;
  protected abstract readonly platform: Platform;

  constructor(
    protected account: Account,
    private ingest: string,
  ) {}

  describe({ message }: Error) {
    return { error: { message } };
  }

  protected admit(request: ReceivedRequest) {
    this.account.authorize(request, this.platform);
  }

  protected startBroadcast(settings: Record<string, string>) {
    const id = `${this.platform}-broadcast-${this.broadcasts.length + 1}`;
    const key = this.account.tokens.issue(`${this.platform}-key`);
    this.broadcasts.push({ id, key, settings, hasEnded: false });
    return { id, key, rtmp: this.ingest };
  }

  protected findBroadcast(request: ReceivedRequest, id: string) {
    this.admit(request);
    const broadcast = this.broadcasts.find(broadcast => broadcast.id === id);
    demand(broadcast, 'the id of a broadcast');
    return broadcast;
  }

  protected endBroadcast(request: ReceivedRequest, id: string) {
    this.findBroadcast(request, id).hasEnded = true;
    return { success: true };
  }
}
