import { getServiceInstance } from 'services/core';
import { toMakerRequest } from 'services/platforms/account-requests';
import { fetchAnswer } from 'services/platforms/answers';
import type { UserService } from 'services/user';
import { sendChange } from 'util/requests';

/** For the account that is logged in now, whenever it is sent. */
export function prepare(method: string, endpoint: string, body?: object) {
  const { isLoggedIn } = getServiceInstance<UserService>('UserService');
  const content = body && {
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(body),
  };
  const request = toMakerRequest(endpoint, { method, ...content });
  const requireLogin = () => {
    if (!isLoggedIn) throw new Error('Nobody is logged in');
    return request;
  };
  return {
    fetch: async <Answer>() => fetchAnswer<Answer>(...requireLogin()),
    send: async () => sendChange(...requireLogin()),
  };
}

export const get = <Answer>(endpoint: string) => prepare('GET', endpoint).fetch<Answer>();

export const post = (endpoint: string, body?: object) => prepare('POST', endpoint, body).send();
