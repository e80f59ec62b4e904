import { realpath, stat } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { dirname, isAbsolute } from 'node:path';
import { lookup } from 'mime-types';
import send from 'send';
import { askDisk } from 'util/ask-disk';

/**
 * A player that has enough stops reading and keeps its connection. The browser has six for all
 * requests of a page, so each answer must be short enough to be taken whole.
 */
const longestPart = 256 * 1024;

/** Answers with a picture, sound or video file. Of all other files it says that there are none. */
export async function sendLocalFile(
  encodedPath: string,
  request: IncomingMessage,
  response: ServerResponse,
) {
  const file = await findMedia(encodedPath).catch(() => null);
  if (!file) return void response.writeHead(404).end();

  const start = /^bytes=(\d+)-$/.exec(request.headers.range ?? '')?.[1];
  if (start) request.headers.range = `bytes=${start}-${Number(start) + longestPart - 1}`;
  response.setHeader('content-type', file.type);
  // The browser's cache would ask for the parts of an older file one after another, and join them.
  response.setHeader('cache-control', 'no-store');
  // A drawing can hold scripts.
  response.setHeader('content-security-policy', 'sandbox');
  response.setHeader('x-content-type-options', 'nosniff');
  send(request, encodeURIComponent(file.path), { dotfiles: 'allow' })
    // A disk can be pulled out in the middle of a file.
    .on('error', error =>
      response.headersSent ? response.destroy() : response.writeHead(error.status).end(),
    )
    .pipe(response);
}

async function findMedia(encodedPath: string) {
  const named = decodeURIComponent(encodedPath);
  if (!isAbsolute(named)) return null;
  return askDisk(dirname(named), async () => {
    // A link can give any file the name of a picture.
    const path = await realpath(named);
    const type = lookup(path) || '';
    const isMedia = /^(image|audio|video)\//.test(type) && (await stat(path)).isFile();
    return isMedia ? { path, type } : null;
  });
}
