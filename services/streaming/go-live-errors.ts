import { $t } from 'services/i18n';
import { describeFailure } from 'util/requests';
import {
  createStreamError,
  StreamError,
  type StreamErrorRecord,
  type StreamErrorType,
  toErrorRecord,
} from './stream-error';

/** The type of a platform's failure. `ofStep` stands in where that says no more than "it failed". */
export function typeFailure(failure: unknown, ofStep: StreamErrorType): StreamErrorType {
  if (!(failure instanceof StreamError)) return ofStep;
  return failure.type === 'PLATFORM_REQUEST_FAILED' ? ofStep : (failure.type ?? 'UNKNOWN_ERROR');
}

/** What is recorded for a failure: a stream error keeps all that it knows. */
export const withType = (failure: unknown, type: StreamErrorType) =>
  failure instanceof StreamError ? { ...toErrorRecord(failure), type } : type;

function describeField([name, value]: [string, unknown]) {
  if (name === 'streamKey' || name === 'serverUrl') return $t('Missing server url or stream key');
  const words = name.replace(/[A-Z]/g, ' $&').toLowerCase();
  const text = typeof value === 'object' ? JSON.stringify(value) : value;
  return `${words.charAt(0).toUpperCase()}${words.slice(1)}: ${text}`;
}

/** `earlier` is the error of a step before, which is often the cause. */
export function describeRelayFailure(
  failure: object,
  type: StreamErrorType,
  message: string,
  earlier: StreamErrorRecord | null,
) {
  const hasNoFields = failure instanceof Error || failure instanceof Response;
  const reasons = hasNoFields
    ? [describeFailure(failure)]
    : Object.entries(failure).map(describeField);
  const details =
    earlier?.message ??
    $t(
      'One of destinations might have incomplete permissions. Reconnect the destinations in settings and try again.',
    );
  const statusText = [message, ...reasons].join('. ');
  return createStreamError(type, { status: earlier?.status ?? 400, statusText }, details);
}
