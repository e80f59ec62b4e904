import { startErrorReports } from 'shell/client/error-reports';
import { getIpc, getStartRecord } from 'shell/client/ipc';
import { isDevelopment } from 'util/build-mode';

type Level = 'debug' | 'info' | 'warn' | 'error';

const levels = { log: 'info', info: 'info', warn: 'warn', error: 'error' } as const;

const sendToLog = (level: Level, message: string) =>
  getIpc().send('logmsg', { level, sender: getStartRecord().windowId, message });

/**
 * Sends what this window prints to the log of the studio. Texts go as they are, everything else as
 * `describe` puts it.
 */
export function relayConsole(describe: (value: unknown) => string, { alsoPrint = false } = {}) {
  const toText = (value: unknown) => (typeof value === 'string' ? value : describe(value));
  for (const [method, level] of Object.entries(levels)) {
    const print = console[method as keyof typeof levels].bind(console);
    console[method as keyof typeof levels] = (...values: unknown[]) => {
      if (alsoPrint) print(...values);
      sendToLog(level, values.map(toText).join(' '));
    };
  }
  // Without a console of its own it would reach the terminal with all its secrets.
  if (alsoPrint) return;
  console.debug = (...values: unknown[]) => {
    if (isDevelopment()) sendToLog('debug', values.map(toText).join(' '));
  };
}

/** As a page can put a value into words; the worker has better means. */
function describeValue(value: unknown): string {
  if (value instanceof Error) {
    // Some browsers leave the message out of the stack.
    const text = value.stack?.includes(value.message) ? value.stack : `${value}\n${value.stack}`;
    return value.cause === undefined ? text : `${text}\nCaused by: ${describeValue(value.cause)}`;
  }
  try {
    return JSON.stringify(value) ?? String(value);
  } catch {
    return String(value);
  }
}

/** Writes down what nobody caught. Developers see it in the main window too. */
export function reportUncaught(error: unknown) {
  console.error(error);
  if (isDevelopment()) getIpc().send('showErrorAlert');
}

/** The log of a page: what it prints, and what nobody caught in it. */
export function startPageLog() {
  relayConsole(describeValue, { alsoPrint: true });
  startErrorReports();
  addEventListener('error', ({ message, error }) => reportUncaught(error ?? message));
  addEventListener('unhandledrejection', ({ reason }) => console.error(reason));
}
