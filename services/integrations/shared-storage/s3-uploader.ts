import { type FileHandle, open } from 'node:fs/promises';
import type { UploadProgress } from 'services/platforms/youtube/uploader';
import { sendRequest } from 'util/requests';

export interface TemporaryFileInfo {
  file: { id: string | number; size: number; mime_type: string };
  /** Presigned, one for each part. */
  uploadUrls: string[];
  isMultipart: boolean;
}

interface UploadedPart {
  number: number;
  tag?: string;
}

interface UploaderOptions {
  fileInfo: TemporaryFileInfo;
  filepath: string;
  onProgress?: (progress: UploadProgress) => void;
  onError?: (error: unknown) => void;
}

/** Of a part but the last, the store takes no less. */
const leastChunkSize = 5 * 1024 * 1024;
const pieceSize = 256 * 1024;

/** Reads no faster than its reader takes. A blob of the file would lose what lies beyond 4 GiB. */
function streamChunk(file: FileHandle, start: number, size: number) {
  let sent = 0;
  return new ReadableStream<Uint8Array>({
    async pull(controller) {
      if (sent === size) return controller.close();
      const piece = new Uint8Array(Math.min(pieceSize, size - sent));
      const { bytesRead } = await file.read(piece, 0, piece.length, start + sent);
      if (bytesRead === 0) throw shortRead(size, sent);
      sent += bytesRead;
      controller.enqueue(piece.subarray(0, bytesRead));
    },
  });
}

const shortRead = (expected: number, actual: number) =>
  new Error(
    `Did not read expected number of bytes from video, Expected: ${expected} Actual: ${actual}`,
  );

/** Sends a file to the presigned addresses of an object store, one chunk after another. */
export class S3Uploader {
  readonly uploadUrls: string[];
  readonly isMultipart: boolean;
  readonly size: number;
  readonly type: string;
  readonly filepath: string;
  readonly chunkSize: number;
  /** Of the chunks that have been started. */
  uploadedSize = 0;
  cancelRequested = false;
  readonly parts: UploadedPart[] = [];
  private readonly onProgress: UploaderOptions['onProgress'];
  private readonly onError: UploaderOptions['onError'];

  constructor({ fileInfo, filepath, onProgress, onError }: UploaderOptions) {
    this.uploadUrls = fileInfo.uploadUrls;
    this.isMultipart = fileInfo.isMultipart;
    this.size = Number(fileInfo.file.size);
    this.type = fileInfo.file.mime_type;
    this.filepath = filepath;
    this.onProgress = onProgress;
    this.onError = onError;
    this.chunkSize = this.isMultipart
      ? Math.max(Math.round(this.size / this.uploadUrls.length), leastChunkSize)
      : this.size;
  }

  /** A failure goes to `onError`, and leaves `uploaded` false. */
  async start(): Promise<{ uploaded: boolean; reqBody: { parts?: UploadedPart[] } }> {
    let uploaded = false;
    try {
      uploaded = await this.sendChunks();
    } catch (error) {
      if (!this.cancelRequested) this.onError?.(error);
    }
    return { uploaded, reqBody: this.isMultipart ? { parts: this.parts } : {} };
  }

  /** The chunk that is on its way still goes. */
  cancel() {
    this.cancelRequested = true;
  }

  private async sendChunks() {
    const file = await open(this.filepath);
    try {
      for (const [index, address] of this.uploadUrls.entries()) {
        if (this.cancelRequested) return false;
        const rest = this.size - this.uploadedSize;
        const isLast = index === this.uploadUrls.length - 1;
        await this.sendChunk(file, address, isLast ? rest : Math.min(rest, this.chunkSize));
        this.onProgress?.({ totalBytes: this.size, uploadedBytes: this.uploadedSize });
      }
      return !this.cancelRequested;
    } finally {
      await file.close();
    }
  }

  private async sendChunk(file: FileHandle, address: string, size: number) {
    const start = this.uploadedSize;
    const available = Math.max((await file.stat()).size - start, 0);
    if (available < size) throw shortRead(size, available);
    this.uploadedSize += size;
    const request: RequestInit & { duplex: 'half' } = {
      method: 'PUT',
      headers: { 'Content-Type': this.type, 'Content-Length': String(size) },
      body: size > 0 ? streamChunk(file, start, size) : undefined,
      duplex: 'half',
      // Without these two, `fetch` keeps all that it has sent, for a redirect.
      redirect: 'error',
      window: null,
    };
    const response = await sendRequest(address, request);
    await response.body?.cancel();
    if (!response.ok) throw new Error(`The storage refused a part with status ${response.status}`);
    const tag = response.headers.get('ETag')?.replaceAll('"', '');
    this.parts.push({ number: this.parts.length + 1, tag });
  }
}
