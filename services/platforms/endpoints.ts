import type { PlatformRequest } from './platform-interface';

/** Percent-encoded, without the members that have no value. A list is joined by commas. */
export function withQuery(address: string, query: object) {
  const encode = (value: unknown) =>
    [value]
      .flat()
      .map(part => encodeURIComponent(String(part)))
      .join(',');
  const pairs = Object.entries(query)
    .filter(([, value]) => value !== undefined)
    .map(([name, value]) => `${name}=${encode(value)}`);
  return pairs.length > 0 ? `${address}?${pairs.join('&')}` : address;
}

/** Gives what declares the calls of an API. Each call makes its request, which knows its answer's type. */
export function endpointsAt(getBase: () => string) {
  return <Query extends object, Answer, Body = void>(method: string, path: string) =>
    (query: Query, body: Body): PlatformRequest<Answer> => ({
      url: withQuery(getBase() + path, query),
      method,
      ...(body !== undefined && { body: JSON.stringify(body) }),
    });
}

export const jsonHeadersWith = (token: string | undefined) => ({
  Accept: 'application/json',
  'Content-Type': 'application/json',
  Authorization: `Bearer ${token}`,
});
