import { jfetch, refuseWebPage } from 'util/requests';

export interface Failure<Body> {
  status?: number;
  statusText?: string;
  url?: string;
  /** Of a refusal that came as JSON. */
  result?: Body;
  /** Of an error. */
  message?: string;
}

/** Whatever a request has failed with, as a plain record: spreading a response or an error gives nothing. */
export function readFailure<Body = unknown>(failure: unknown): Failure<Body> {
  const { status, statusText, url, result, message } = (failure ?? {}) as Failure<Body>;
  return { status, statusText, url, result, message };
}

/** Any other failure may have come after the platform has done what was asked. */
export function isRefusal(failure: unknown) {
  const { status = 0 } = readFailure(failure);
  return status >= 400 && status < 500;
}

export async function fetchAnswer<Answer>(address: string, init: RequestInit): Promise<Answer> {
  return refuseWebPage(await jfetch<Answer>(address, init));
}

/** For a part of an answer that nothing can go on without. */
export function required<T>(value: T, what: string): NonNullable<T> {
  if (!value) throw new Error(`The answer has no ${what}`);
  return value;
}

/** A count that is missing, or no number, is 0. */
export const toCount = (count: string | number | undefined) =>
  Number.parseInt(String(count), 10) || 0;

/** How Facebook, TikTok and Kick refuse a request. */
export interface TypedError {
  error?: { type?: string; message?: string; code?: string | number; error_subcode?: number };
}

export const describeTypedError = (error: TypedError['error']) =>
  error ? `${error.type} ${error.message}` : 'Connection failed';
