import { createHash } from 'node:crypto';
import { createReadStream, createWriteStream } from 'node:fs';
import { rename, rm } from 'node:fs/promises';
import { pipeline } from 'node:stream/promises';
import { sendRequest } from './send-request';

export interface DownloadProgress {
  totalBytes: number;
  downloadedBytes: number;
  /** From 0 to 1. */
  percent: number;
}

/** The file appears whole or not at all; an earlier one stays until then. */
export async function downloadFile(
  url: string,
  path: string,
  onProgress?: (progress: DownloadProgress) => void,
): Promise<void> {
  const response = await sendRequest(url);
  if (!response.ok) throw response;
  const totalBytes = Number(response.headers.get('content-length') ?? 0);
  const unfinished = `${path}.part`;

  async function* countBytes(chunks: AsyncIterable<Uint8Array>) {
    let downloadedBytes = 0;
    for await (const chunk of chunks) {
      yield chunk;
      downloadedBytes += chunk.length;
      if (totalBytes === 0) continue;
      onProgress?.({ totalBytes, downloadedBytes, percent: downloadedBytes / totalBytes });
    }
  }

  try {
    const body = (response.body ?? []) as AsyncIterable<Uint8Array>;
    await pipeline(body, countBytes, createWriteStream(unfinished));
    await rename(unfinished, path);
  } catch (error) {
    await rm(unfinished, { force: true });
    throw error;
  }
  onProgress?.({ totalBytes, downloadedBytes: totalBytes, percent: 1 });
}

/** The MD5 digest in hexadecimal digits. */
export async function getChecksum(path: string): Promise<string> {
  const hash = createHash('md5');
  await pipeline(createReadStream(path), hash);
  return hash.digest('hex');
}
