import type { EPlatformCallResult } from 'services/platforms';
import type { PlatformName } from 'services/platforms/platform-names';

/** One linked platform. */
export interface PlatformAuth {
  type: PlatformName;
  username: string;
  /** Of the platform's own API. */
  token: string;
  /** The user's, on the platform. */
  id: string;
  channelId?: string;
  /** A test has made it up: no server knows it. */
  isFake?: boolean;
}

/** The user's identity with the maker. */
export interface QMID {
  id: string;
  username: string;
}

/** The account that links the user's platforms. */
export interface UserAuth {
  /** Stands in the addresses of the user's widgets. */
  widgetToken: string;
  /** Of the maker's API. */
  apiToken: string;
  /** Null while only a QMID is known. */
  primaryPlatform: PlatformName | null;
  /** Those that are linked, the primary one too. */
  platforms: Partial<Record<PlatformName, PlatformAuth>>;
  /** The primary one as it was at the login. Records of older versions have no other. */
  platform?: PlatformAuth;
  qmid?: QMID;
  /** Names the browser session of the account's pages. */
  partition?: string;
  /** A record without it is of an older way to log in, and no longer counts. */
  hasRelogged: boolean;
}

export enum EAuthProcessState {
  Idle = 'idle',
  Loading = 'loading',
  /** A login window is open. */
  InProgress = 'progress',
}

/** Why a login or a link ended in `Error`: the service said no, or no usable answer came. */
export type AuthFailure = 'refused' | 'no-connection';

/**
 * A login that was closed, replaced or left alone, or that could not start. It is neither a success
 * nor an error, and whatever there is to say has been said.
 */
export const givenUp = 'given-up';

/** Nothing, like `Success`, means that it has worked. */
export type AuthResult = EPlatformCallResult | typeof givenUp | undefined;

export type AuthMode = 'internal' | 'external';

export interface UserState {
  auth?: UserAuth;
  /** A stored record is no login until the login has run again. */
  loginValidated: boolean;
  authProcessState: EAuthProcessState;
  /** Of the last login or link that ended in `Error`. */
  authFailure?: AuthFailure;
  /** The user was sent back to the login. */
  isRelog: boolean;
  /**
   * The accounts of the last login, unless its user has ended it: whoever comes back with one of them is that
   * user.
   */
  expiredAccounts?: string[];
  userId?: number;
  /** Of the account, in ms. */
  createdAt?: number;
}

/**
 * Where the user is known, each with the id there. Channels come last, for they can move to another user.
 * Instagram knows nobody.
 */
export const listAccounts = ({ platforms, qmid }: UserAuth, userId?: number) => [
  ...(userId ? [`user/${userId}`] : []),
  ...(qmid ? [`qmid/${qmid.id}`] : []),
  ...Object.values(platforms)
    .filter(({ type }) => type !== 'instagram')
    .map(({ type, id }) => `${type}/${id}`),
];

/** Of the user alone, whatever is linked. */
export const isIdentity = (account: string) => /^(user|qmid)\//.test(account);

/** One account in common is enough: the others can have been linked since, or unlinked. */
export const isSameUser = (accounts: string[], others: string[]) =>
  accounts.some(account => others.includes(account));

export interface SentryContext {
  username: string | undefined;
  platform: PlatformName | undefined;
}

export interface DonationSettings {
  donation_url: string;
  settings: { autopublish: boolean };
}
