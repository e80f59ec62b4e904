import { Refusal } from './replies';
import type { ReceivedRequest } from './request';
import type { Routes } from './server';
import type { Tokens } from './tokens';

/** Who our user is wherever one can log in; "qmid" is the maker's own identity. */
export const identities = {
  twitch: { site: 'Twitch', id: '1001', username: 'ann' },
  youtube: { site: 'YouTube', id: 'UCann', username: 'Ann Plays' },
  facebook: { site: 'Facebook', id: '3003', username: 'Ann Archer' },
  trovo: { site: 'Trovo', id: '4004', username: 'ann_trovo' },
  tiktok: { site: 'TikTok', id: '5005', username: 'ann.tiktok' },
  kick: { site: 'Kick', id: '6006', username: 'ann_kick' },
  twitter: { site: 'X', id: '7007', username: 'ann_x' },
  qmid: { site: 'Quillmarch ID', id: '8008', username: 'ann@mail.example' },
};

export type Provider = keyof typeof identities;
export type Platform = Exclude<Provider, 'qmid'>;

export const providers = Object.keys(identities) as Provider[];

/** What the maker's addresses, answers and events call a linked account. */
export const accountName = (provider: Provider) =>
  `${provider === 'qmid' ? 'quillmarch' : provider}_account`;

interface Link {
  token: string;
  /** Such as "missing_scope". A new login there ends it. */
  validationError?: string;
}

/** The one account that the maker has. It starts with nothing linked. */
export class Account {
  userId = 42;
  createdAt = '2024-01-02T03:04:05Z';
  apiToken: string;
  widgetToken: string;
  features: string[] = [];
  mustLogInAgain = false;
  readonly links: Partial<Record<Provider, Link>> = {};

  constructor(readonly tokens: Tokens) {
    this.apiToken = tokens.issue('api');
    this.widgetToken = tokens.issue('widget');
  }

  /** Gives each a new token. Earlier ones stay good until they are expired. */
  link(...linked: Provider[]) {
    for (const provider of linked) this.links[provider] = { token: this.tokens.issue(provider) };
  }

  unlink(provider: Provider) {
    delete this.links[provider];
  }

  /** Links these platforms, and gives the record that a studio has after logging in with them. */
  makeRecord(primaryPlatform: Platform, ...others: Platform[]) {
    const platforms = [primaryPlatform, ...others];
    this.link(...platforms);
    const entries = platforms.map(type => {
      const { id, username } = identities[type];
      return [type, { type, id, username, token: this.links[type]!.token }];
    });
    const { apiToken, widgetToken } = this;
    return {
      apiToken,
      widgetToken,
      primaryPlatform,
      platforms: Object.fromEntries(entries),
      hasRelogged: true,
    };
  }

  /** The same routes, each of which demands the account's token. */
  guard(routes: Routes): Routes {
    const check =
      (handle: Routes[string]): Routes[string] =>
      (request, ...segments) => {
        this.authorize(request);
        return handle(request, ...segments);
      };
    return Object.fromEntries(
      Object.entries(routes).map(([call, handle]) => [call, check(handle)]),
    );
  }

  /** For a call to the maker's API, which may be about a platform that must be linked. */
  authorize(request: ReceivedRequest, platform?: Platform) {
    this.tokens.check(request.token(), 'api');
    if (platform && !this.links[platform]) {
      throw new Refusal(404, `No ${identities[platform].site} account is linked`);
    }
  }
}
