import { createHash } from 'node:crypto';
import { createReadStream, createWriteStream } from 'node:fs';
import { rename, rm } from 'node:fs/promises';
import { pipeline } from 'node:stream/promises';
import { sendRequest } from './send-request';

export interface DownloadProgress {
  /** 0 while it isn't known. */
  totalBytes: number;
  downloadedBytes: number;
  /** From 0 to 1. */
  percent: number;
}

interface DownloadOptions {
  /** The SHA-256 digest that the file must have, in hexadecimal digits. */
  sha256?: string;
  signal?: AbortSignal;
  /** Milliseconds without a byte after which the download fails. */
  silenceLimit?: number;
  /** A longer file fails. */
  mostBytes?: number;
}

export class ChecksumError extends Error {
  constructor(
    readonly expected: string,
    readonly found: string,
  ) {
    super('Checksum verification failed');
  }
}

/** The file appears whole or not at all; an earlier one stays until then. */
export async function downloadFile(
  url: string,
  path: string,
  onProgress?: (progress: DownloadProgress) => void,
  { sha256: expected, signal, silenceLimit, mostBytes = Infinity }: DownloadOptions = {},
): Promise<void> {
  const response = await sendRequest(url, { signal }, silenceLimit);
  if (!response.ok) throw response;
  const totalBytes = Number(response.headers.get('content-length') ?? 0);
  const unfinished = `${path}.part`;
  const hash = expected === undefined ? undefined : createHash('sha256');

  async function* countBytes(chunks: AsyncIterable<Uint8Array>) {
    let downloadedBytes = 0;
    for await (const chunk of chunks) {
      hash?.update(chunk);
      yield chunk;
      downloadedBytes += chunk.length;
      if (downloadedBytes > mostBytes) throw new Error('The file is too large');
      const percent = totalBytes && downloadedBytes / totalBytes;
      onProgress?.({ totalBytes, downloadedBytes, percent });
    }
  }

  const file = createWriteStream(unfinished);
  const closed = new Promise<void>(resolve => file.once('close', resolve));
  try {
    const body = (response.body ?? []) as AsyncIterable<Uint8Array>;
    await pipeline(body, countBytes, file, { signal });
    const found = hash?.digest('hex');
    if (found !== expected) throw new ChecksumError(expected!, found!);
    await rename(unfinished, path);
  } catch (error) {
    // A body that fails at once does so before the file is made.
    file.destroy();
    await closed;
    await rm(unfinished, { force: true });
    throw error;
  }
  onProgress?.({ totalBytes, downloadedBytes: totalBytes, percent: 1 });
}

/** For what will be run: it gets its name only with the right digest, and a missing digest is a wrong one. */
export function downloadChecked(
  url: string,
  path: string,
  digest: string,
  options: Omit<DownloadOptions, 'sha256'> & {
    onProgress?: (progress: DownloadProgress) => void;
  } = {},
): Promise<void> {
  const { onProgress, silenceLimit = 60_000, ...others } = options;
  return downloadFile(url, path, onProgress, { ...others, sha256: String(digest), silenceLimit });
}

/** The digest in hexadecimal digits. */
export async function getChecksum(
  path: string,
  algorithm: 'md5' | 'sha256' = 'md5',
): Promise<string> {
  const hash = createHash(algorithm);
  await pipeline(createReadStream(path), hash);
  return hash.digest('hex');
}
