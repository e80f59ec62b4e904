import { replaceDeep } from '../references';
import type { Resource } from '../rpc-api';

type Member = string | symbol;

const counterpartOf = (value: unknown) =>
  (value as { _fallback?: Resource } | null | undefined)?._fallback;

/** Those that lend to a public resource, in their order: a service has its readers in its views. */
export function lendersOf(resource: unknown): Resource[] {
  const counterpart = counterpartOf(resource);
  return [counterpart, counterpart?.views as Resource].filter(lender => lender !== undefined);
}

function borrow(resource: object, name: Member): unknown {
  const counterpart = counterpartOf(resource)!;
  const lender = name in counterpart ? counterpart : counterpart.views;
  const member = (lender as Record<Member, unknown> | undefined)?.[name];
  return typeof member === 'function' ? member.bind(lender) : member;
}

const wrapPart = (part: unknown) => (counterpartOf(part) ? withCounterpart(part) : undefined);

function read(resource: object, name: Member): unknown {
  if (!(name in resource)) return borrow(resource, name);
  const member = Reflect.get(resource, name);
  if (typeof member !== 'function') return withCounterpart(member);
  return (...args: unknown[]) => replaceDeep(member.apply(resource, args), wrapPart);
}

const lending = { get: read };

/** A public resource that also has the members of its internal counterpart. Anything else stays as it is. */
export function withCounterpart<T>(resource: T): T {
  return counterpartOf(resource) ? (new Proxy(resource as object, lending) as T) : resource;
}
