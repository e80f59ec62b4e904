import { getEnvironment } from 'util/build-mode';
import { getIpc, getStartRecord } from './ipc';

/** What a window or the worker has to report. The main process words, filters and sends it. */
export interface ErrorReport {
  /** A text, or the parts of an exception. */
  subject: string | { name: string; message: string; stack?: string };
  tags: Record<string, string>;
  extra: Record<string, string>;
}

/** Who is logged in. */
export interface ReportContext {
  username?: string;
  platform?: string;
}

/** The share of the windows of a release that report. */
const releaseRate = 0.1;

let currentTags: ErrorReport['tags'] = {};
const attachments = new WeakMap<Error, ErrorReport['extra']>();

export const isReportingOn = (env = getEnvironment()) =>
  env.BUILD_MODE === 'production' || !!env.TARVO_REPORT_TO_SENTRY;

function toJson(values: unknown[]) {
  const describe = (_: string, value: unknown) => (value instanceof Error ? `${value}` : value);
  try {
    return JSON.stringify(values, describe, 2);
  } catch {
    return 'Values that JSON can not hold';
  }
}

function toReport(values: unknown[]): ErrorReport {
  const [first, ...others] = values;
  const tags = { ...currentTags, windowId: getStartRecord().windowId };
  const extra: ErrorReport['extra'] = { 'console-args': toJson(others) };
  if (others[0] instanceof Error) extra.exception = others[0].stack ?? '';
  if (typeof first === 'string') return { subject: first, tags, extra };
  if (first instanceof Error) {
    const { name, message, stack } = first;
    return {
      subject: { name, message, stack },
      tags,
      extra: { ...extra, ...attachments.get(first) },
    };
  }
  const subject = 'console.error was called with other type than string or Error';
  return { subject, tags, extra: { ...extra, 'console-args': toJson(values) } };
}

/** From now on `console.error` also reports. A window that the draw has left out never does. */
export function startErrorReports() {
  const { env } = getStartRecord();
  if (!isReportingOn(env)) return;
  const { TARVO_PREVIEW, TARVO_REPORT_TO_SENTRY } = env;
  const isSampled = Math.random() < (TARVO_PREVIEW || TARVO_REPORT_TO_SENTRY ? 1 : releaseRate);
  const log = console.error;
  console.error = (...values: unknown[]) => {
    log(...values);
    if (isSampled || currentTags.feature === 'highlighter') {
      getIpc().send('error-report', toReport(values));
    }
  };
}

/** As `console.error`; its report names the feature. */
export function logFeatureError(feature: string, ...values: unknown[]) {
  currentTags = { feature };
  try {
    console.error(...values);
  } finally {
    currentTags = {};
  }
}

/** For an error that is reported later. */
export const attachToReport = (error: Error, extra: ErrorReport['extra']) =>
  void attachments.set(error, extra);

/** Holds for the reports of every window, and for crash dumps. */
export function setSentryContext(context: ReportContext) {
  if (isReportingOn()) getIpc().send('error-report-context', context);
}
