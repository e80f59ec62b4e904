import { getServiceInstance } from 'services/core';
import type { UrlService } from 'services/hosts';
import type { UserService } from 'services/user';
import { authorizedHeaders, jfetch, refuseWebPage, warnOfFailure } from 'util/requests';
import { sendRequest, silenceLimit } from 'util/send-request';
import { keepTrying, within } from 'util/time';
import { fetchAnswer, isRefusal, readFailure } from './answers';

/** For the answer to a start that has already failed for want of it, in milliseconds. */
const lateAnswerLimit = 120_000;

/** Whoever catches it changes nothing: the state belongs to another user now, or to none. */
export class LoggedOutError extends Error {
  constructor() {
    super('The user has logged out meanwhile');
  }
}

export function rethrowIfLoggedOut(failure: unknown) {
  if (failure instanceof LoggedOutError) throw failure;
}

const getUser = () => getServiceInstance<UserService>('UserService');

/** The answer, as long as it comes to the account that asked. */
export function forThisAccount<T>(answer: Promise<T>): Promise<T> {
  const isCurrent = getUser().watchAccount();
  return answer.finally(() => {
    if (!isCurrent()) throw new LoggedOutError();
  });
}

export function toMakerRequest(endpoint: string, init: RequestInit = {}) {
  const address = getServiceInstance<UrlService>('UrlService').getQuillmarchApi(endpoint);
  const headers = authorizedHeaders(getUser().apiToken, new Headers(init.headers));
  return [address, { ...init, headers }] as const;
}

/** To the maker's API, which holds the links to the platforms. */
export async function requestMaker<Answer>(endpoint: string, init?: RequestInit): Promise<Answer> {
  return forThisAccount(fetchAnswer<Answer>(...toMakerRequest(endpoint, init)));
}

interface StartedBroadcast {
  id?: string;
}

/** Starts that wait for their answer, which may name the last broadcast again. */
const startsUnderWay = { tiktok: 0, twitter: 0 };
/** Broadcasts whose stream is over, until a start is given one of them again. */
const pastBroadcasts = new Set<string>();
/** The accounts of who has begun each broadcast. */
const owners = new Map<string, string[]>();

/**
 * The maker's API ends a broadcast by its id alone. So when the answer comes too late for the start, or after
 * a logout, it still ends what it names, unless `isUsed` says that a later start has been given the same.
 */
export async function beginBroadcast<Answer extends StartedBroadcast | null>(
  platform: keyof typeof startsUnderWay,
  fields: Parameters<typeof postForm>[0],
  isUsed: (id: string) => boolean,
): Promise<Answer> {
  const [address, init] = toMakerRequest(`${platform}/stream/start`, postForm(fields));
  const answer = jfetch<Answer>(address, init, { patience: lateAnswerLimit }).then(refuseWebPage);
  const endUnused = async () => {
    const id = (await answer.catch(() => null))?.id;
    if (!id || isUsed(id)) return;
    const [end] = toMakerRequest(`${platform}/stream/${encodeURIComponent(id)}/end`);
    const response = await sendRequest(end, { method: 'POST', headers: init.headers });
    if (!response.ok) throw response;
  };
  startsUnderWay[platform]++;
  try {
    const broadcast = await forThisAccount(within(silenceLimit, answer));
    if (broadcast?.id) {
      pastBroadcasts.delete(broadcast.id);
      owners.set(broadcast.id, getUser().accounts);
    }
    return broadcast;
  } catch (failure) {
    endUnused().catch(refusal =>
      warnOfFailure(`A broadcast on ${platform} that gets no stream is still open`, refusal),
    );
    throw failure;
  } finally {
    startsUnderWay[platform]--;
  }
}

/**
 * Until the maker's API has heard of it: the line may be lost, which is why the stream is over. After a logout it
 * waits for its user: nobody else may end it. One that a later start has been given again stays open.
 */
export function endBroadcast(platform: keyof typeof startsUnderWay, id: string) {
  const endpoint = `${platform}/stream/${encodeURIComponent(id)}/end`;
  const owner = owners.get(id) ?? getUser().accounts;
  pastBroadcasts.add(id);
  const attempt = async () => {
    if (!getUser().isUser(owner) || startsUnderWay[platform] > 0) return false;
    try {
      await requestMaker(endpoint, { method: 'POST' });
      return true;
    } catch (failure) {
      if (isRefusal(failure) && readFailure(failure).status !== 429) throw failure;
      warnOfFailure(`The broadcast on ${platform} is still open`, failure);
      return false;
    }
  };
  return keepTrying(attempt, () => pastBroadcasts.has(id));
}

/** A multipart form without the fields that have no value. */
export function postForm(fields: Record<string, string | undefined>): RequestInit {
  const body = new FormData();
  for (const [name, value] of Object.entries(fields)) {
    if (value !== undefined) body.append(name, value);
  }
  return { method: 'POST', body };
}
