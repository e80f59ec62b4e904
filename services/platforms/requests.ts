import { isKnownAddress } from 'services/hosts/addresses';
import { describeFailure, sendRequest } from 'util/requests';
import { forThisAccount, rethrowIfLoggedOut } from './account-requests';
import { fetchAnswer, readFailure } from './answers';
import type { PlatformRequestInfo, PlatformServiceInterface } from './platform-interface';
import type { PlatformName } from './platform-names';
import { getPlatformService } from './registry';

const runningRefreshes = new Map<PlatformName, Promise<void>>();

/** One for all requests that have met the same expired token. */
async function refreshToken(service: PlatformServiceInterface, expiredToken?: string) {
  if (service.oauthToken !== expiredToken) return;
  const { platform } = service;
  if (!runningRefreshes.has(platform)) {
    const refresh = service.fetchNewToken().finally(() => runningRefreshes.delete(platform));
    runningRefreshes.set(platform, refresh);
  }
  await runningRefreshes.get(platform);
}

async function fetchResponse(url: string, init: RequestInit) {
  const response = await sendRequest(url, init);
  if (!response.ok) throw response;
  return response;
}

/**
 * To a platform's own API. With `useToken` (true for the user's token, or another token) a refusal with
 * 401 renews the token and tries once more. Without `useJfetch` the answer is the response itself.
 */
export async function platformRequest<Answer = unknown>(
  platform: PlatformName,
  info: PlatformRequestInfo<Answer>,
  useToken: boolean | string = false,
  useJfetch = true,
): Promise<Answer> {
  const service = getPlatformService(platform);
  const request = typeof info === 'string' ? { url: info } : info;
  const { url, method = 'GET', body } = request;
  if (!isKnownAddress(url)) throw new Error('The address is not one of a platform');

  const send = () => {
    const headers = new Headers(request.headers);
    for (const [name, value] of Object.entries(service.getHeaders?.(request, useToken) ?? {})) {
      headers.set(name, value);
    }
    const answer = (useJfetch ? fetchAnswer : fetchResponse)(url, { method, body, headers });
    return forThisAccount(answer as Promise<Answer>);
  };

  const sentToken = service.oauthToken;
  try {
    return await send();
  } catch (failure) {
    rethrowIfLoggedOut(failure);
    if (useToken && readFailure(failure).status === 401) {
      await refreshToken(service, sentToken);
      return send();
    }
    console.warn('Failed platform request', method, url.split('?')[0], describeFailure(failure));
    throw failure;
  }
}

export function platformAuthorizedRequest<Answer = unknown>(
  platform: PlatformName,
  request: PlatformRequestInfo<Answer>,
) {
  return platformRequest(platform, request, true);
}
