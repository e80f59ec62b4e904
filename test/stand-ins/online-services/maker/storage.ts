/*
 * Plays an upload in steps that must follow one another. Announcing a file gives its id and one
 * address per part, the parts are put there without a token, and completing joins them and sets
 * `bytes`. Only then can a share be made of the file. The pages find a share by its id and show
 * the size of its video.
 */
import { createHash } from 'node:crypto';
import { isDeepStrictEqual } from 'node:util';
import { page } from '../pages';
import { demand, Reply } from '../replies';
import type { Routes } from '../server';
import { AccountStore } from './account-store';

interface Metadata {
  name: string;
  bookmarks?: { text: string; starts_at: number }[];
}

interface StoredFile {
  name: string;
  size: number;
  type: string;
  partCount: number;
  parts: Buffer[];
  /** Once it is complete. */
  bytes?: Buffer;
}

const api = '/api/v5/tarvo/quillmarch-storage/storage/v1';
const leastPartSize = 5 * 1024 * 1024;
/**
 * The bare digest. The object store answers it in quotes as an etag, while completing expects it
 * without them.
 */
const tagOf = (part: Buffer) => createHash('md5').update(part).digest('hex');

/** Takes videos for the maker's editing products, and plays their object store and their pages. */
export class Storage extends AccountStore<StoredFile> {
  /** How many addresses a file gets. With one its upload is not in parts. */
  countParts = (size: number) => Math.max(Math.ceil(size / leastPartSize), 1);
  readonly shares: { id: string; bytes: Buffer; metadata: Metadata }[] = [];

  readonly routes: Routes = {
    ...this.authorized({
      [`POST ${api}/temporary-files`]: request => {
        const fields = request.fields('multipart', 'name', 'size', 'mime_type');
        demand(String(Object.keys(fields)) === 'name,size,mime_type', 'three fields in order');
        const { name, mime_type } = fields;
        const size = Number(fields.size);
        // By default 12 MiB make three parts, as 12 / 5 is rounded up. An empty file still gets
        // one address.
        const partCount = this.countParts(size);
        const { id } = this.add({ name, size, type: mime_type, partCount, parts: [] });
        return {
          file: { id, size, mime_type },
          isMultipart: partCount > 1,
          uploadUrls: Array.from(
            { length: partCount },
            (_, index) => `${request.origin}/object-store/${id}?part=${index + 1}`,
          ),
        };
      },
      [`POST ${api}/temporary-files/:id/complete`]: (request, id) => {
        const file = this.get(id);
        // Built from the parts that arrived, numbered from 1. If the last part never came, it is
        // missing here too, and only the count of bytes below shows it.
        const parts = file.parts.map((part, index) => ({ number: index + 1, tag: tagOf(part) }));
        // An upload in one piece is completed with an empty object, without tags.
        const expected = file.partCount > 1 ? { parts } : {};
        demand(isDeepStrictEqual(request.fields('json'), expected), 'the tags of all parts');
        file.bytes = Buffer.concat(file.parts);
        demand(file.bytes.length === file.size, 'as many bytes as were announced');
        return { id: file.id };
      },
      [`DELETE ${api}/temporary-files/:id`]: (_, id) => {
        this.remove(id);
        return {};
      },
      [`POST ${api}/temporary-shares`]: request => {
        const { temporary_file_id, type, metadata } = request.fields<{
          temporary_file_id: number;
          type: string;
          metadata: Metadata;
        }>('json', 'temporary_file_id', 'type', 'metadata.name');
        // There are no bytes before the file is complete, so an unfinished upload can't be shared.
        const { bytes } = this.get(temporary_file_id);
        demand(bytes && type === 'video', 'a complete video');
        const id = `share-${this.shares.length + 1}`;
        // The share holds the bytes itself and outlives the temporary file when that is deleted.
        this.shares.push({ id, bytes, metadata });
        return { id };
      },
    }),
    'PUT /object-store/:id': (request, id) => {
      const file = this.get(id);
      demand(request.token() === undefined, 'no token');
      demand(request.headers['content-type'] === file.type, 'the type that was signed');
      // A body sent in chunks has no content-length and fails here.
      demand(request.headers['content-length'] === String(request.bytes.length), 'a length');
      // Part 1 goes to index 0. Parts may come in any order, and one that is sent again replaces
      // the earlier one.
      file.parts[Number(request.parameter('part')) - 1] = request.bytes;
      return new Reply(200, { etag: `"${tagOf(request.bytes)}"` });
    },
    'GET /storage/:share': (_, id) => this.showShare(id),
    'GET /import/:share': (_, id) => this.showShare(id),
  };

  private showShare(id: string) {
    const share = this.shares.find(candidate => candidate.id === id);
    demand(share, 'the id of a share');
    return page('Video editor', `A video of ${share.bytes.length} bytes is open.`);
  }
}
