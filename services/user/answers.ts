import { type PlatformName, platformList } from 'services/platforms/platform-names';
import { isRecord } from 'util/records';
import type { PlatformAuth, UserAuth } from './records';

interface LinkedAccount {
  platform_name: string;
  platform_id: string;
  access_token: string;
  /** Twitch no longer accepts the token. */
  validation_error?: string;
}

/** What the maker's service knows of an account. */
export type LinkedPlatforms = {
  user_id?: number;
  created_at?: string;
  widget_token?: string;
  force_login_required?: boolean;
} & { [Name in PlatformName | 'quillmarch' as `${Name}_account`]?: LinkedAccount };

export const isPlatformName = (name: unknown): name is PlatformName =>
  platformList.some(platform => platform === name);

const accountField = /^(user_id|widget_token|force_login_required|\w+_account)$/;

/** Anything else, such as the notice of a maintenance, would read as "nothing is linked". */
export const isLinkedPlatforms = (answer: unknown): answer is LinkedPlatforms =>
  isRecord(answer) && Object.keys(answer).some(name => accountField.test(name));

/** What the answer leaves out stays as it is known. */
export function toPlatformAuth(
  type: PlatformName,
  account: LinkedAccount,
  known?: PlatformAuth,
): PlatformAuth {
  return {
    type,
    username: account.platform_name ?? known?.username ?? '',
    id: String(account.platform_id ?? known?.id ?? ''),
    token: account.access_token ?? known?.token ?? '',
  };
}

/** The record that the answer to a login's exchange gives. Throws when it lacks something. */
export function toUserAuth(answer: unknown, partition: string): UserAuth {
  const data = isRecord(answer) && isRecord(answer.data) ? answer.data : {};
  const read = (name: string, { mayBeEmpty = false } = {}) => {
    const value = typeof data[name] === 'number' ? String(data[name]) : data[name];
    if (typeof value === 'string' && (value || mayBeEmpty)) return value;
    throw new Error(`The answer has no "${name}"`);
  };
  const type = read('platform');
  const account = { widgetToken: read('token'), apiToken: read('oauth_token'), hasRelogged: true };
  const user = {
    id: read('platform_id'),
    username: read('platform_username', { mayBeEmpty: true }),
  };
  if (type === 'qmid') return { ...account, primaryPlatform: null, platforms: {}, qmid: user };
  if (!isPlatformName(type)) throw new Error(`The answer names the unknown platform "${type}"`);
  const entry = { type, ...user, token: read('platform_token', { mayBeEmpty: true }) };
  return { ...account, primaryPlatform: type, platforms: { [type]: entry }, partition };
}
