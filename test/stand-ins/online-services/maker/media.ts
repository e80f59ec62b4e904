/*
 * Takes media files from an authorized studio, checks them and keeps them in the account's store.
 * A second request turns the id into a description with an address, and the bytes are fetched from
 * there by a route outside `authorized`.
 */
import { createHash } from 'node:crypto';
import { demand, Refusal, Reply } from '../replies';
import type { Routes } from '../server';
import { AccountStore } from './account-store';

interface MediaFile {
  checksum: string;
  filename: string;
  bytes: Buffer;
}

interface Upload {
  checksum: string;
  file: File;
  modified: string;
}

/** The copies of media files. Their bytes lie where no token is to be sent. */
export class Media extends AccountStore<MediaFile> {
  readonly routes: Routes = {
    ...this.authorized({
      'POST /api/v5/tarvo/media/upload': async request => {
        const fields = request.fields<Upload>('multipart', 'checksum', 'file', 'modified');
        const { checksum, file, modified } = fields;
        // Compared as one text, so a missing, additional or misplaced field fails.
        demand(String(Object.keys(fields)) === 'checksum,file,modified', 'three fields in order');
        demand(file.name, 'a file with a name');
        // Only the exact form of `toISOString` survives the round trip, with milliseconds and a
        // final Z. An offset such as +02:00 doesn't.
        demand(new Date(modified).toISOString() === modified, 'a time in UTC');
        const bytes = Buffer.from(await file.arrayBuffer());
        if (createHash('md5').update(bytes).digest('hex') !== checksum) {
          throw new Refusal(422, 'The file does not have this checksum');
        }
        return { id: this.add({ checksum, filename: file.name, bytes }).id };
      },
      'GET /api/v5/tarvo/media/:id': ({ origin }, id) => {
        const { checksum, filename } = this.get(id);
        return { checksum, filename, url: `${origin}/media-files/${id}` };
      },
    }),
    'GET /media-files/:id': (request, id) => {
      demand(request.token() === undefined, 'no token');
      return new Reply(200, { 'content-type': 'application/octet-stream' }, this.get(id).bytes);
    },
  };
}
