import { isRecord } from 'util/records';
import { describeFailure } from 'util/requests';

/** The reason to show the user. An error of the worker reaches a window as `{ error: "Name: text" }`. */
export function getFailureText(failure: unknown): string {
  if (!isRecord(failure)) return String(failure);
  if ('status' in failure && !failure.message && !failure.error) return describeFailure(failure);
  return String(failure.message ?? String(failure.error).replace(/^\w+: /, ''));
}
