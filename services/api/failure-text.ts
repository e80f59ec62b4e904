import { isRecord } from 'util/records';

/** The reason to show the user. An error of the worker reaches a window as `{ error: "Name: text" }`. */
export function getFailureText(failure: unknown): string {
  if (!isRecord(failure)) return String(failure);
  return String(failure.message ?? String(failure.error).replace(/^\w+: /, ''));
}
