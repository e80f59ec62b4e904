import { getServiceInstance } from 'services/core';
import type { UrlService } from 'services/hosts';
import type { UserService } from 'services/user';
import { authorizedHeaders } from 'util/requests';
import { fetchAnswer } from './answers';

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

/** A multipart form without the fields that have no value. */
export function postForm(fields: Record<string, string | undefined>): RequestInit {
  const body = new FormData();
  for (const [name, value] of Object.entries(fields)) {
    if (value !== undefined) body.append(name, value);
  }
  return { method: 'POST', body };
}
