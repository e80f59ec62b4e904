/** The process that renders one reel, at idle priority. No frame passes through the worker. */
import { mkdirSync } from 'node:fs';
import { endAtOnce } from 'util/end-process';
import { settlesWithin } from 'util/time';
import { toFailure } from '../errors';
import { removeLeftovers } from '../leftovers';
import type { RenderingOrder, RenderingReport } from '../plan';
import { renderReel } from './render-reel';

/** Where they lie may no longer answer. */
const leftoversWithinMs = 10_000;

let order: RenderingOrder | undefined;
const ending = new AbortController();

function report(message: RenderingReport) {
  // A worker that is gone shows as a closed channel.
  if (!ending.signal.aborted) process.send?.(message, () => {});
}

const fail = (error: unknown) => report({ report: 'failed', failure: toFailure(error) });

/** After success, failure, a cancel and the studio's end alike. Every ffmpeg ends with this process. */
async function end() {
  if (ending.signal.aborted) return;
  ending.abort();
  try {
    if (order) await settlesWithin(leftoversWithinMs, removeLeftovers(order));
  } finally {
    endAtOnce();
  }
}

process.once('message', (message: RenderingOrder) => {
  // The channel may have closed while this file was loading.
  if (!process.connected) return;
  mkdirSync(message.workFolder, { mode: 0o700 });
  order = message;
  renderReel(order, report, ending.signal).then(() => report({ report: 'done' }), fail);
});
process.on('uncaughtException', fail);
for (const event of ['disconnect', 'SIGINT', 'SIGTERM', 'SIGHUP']) process.on(event, end);
for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});
