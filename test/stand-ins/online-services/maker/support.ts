/*
 * Takes diagnostic reports without a login, and archives through a small part of the S3 protocol.
 * Each bucket request must first pass `demandSignature`. An archive comes whole in one PUT, or in
 * parts: a POST begins the upload, PUTs fill its list, and a last POST joins them. Only then does
 * it appear in `archives`.
 */
import { createHash, createHmac, randomUUID } from 'node:crypto';
import { supportAccess } from '../hosts';
import { demand, noContent, Reply } from '../replies';
import type { ReceivedRequest } from '../request';
import type { Routes } from '../server';

const { supportRegion, supportBucket, supportKeyId, supportSecret } = supportAccess;

const tagOf = (bytes: Buffer) => `"${createHash('md5').update(bytes).digest('hex')}"`;

/**
 * The value is not escaped. The ids and quoted tags given here need no escaping as the text of an
 * element.
 */
const xml = (root: string, name: string, value: string) =>
  new Reply(
    200,
    { 'content-type': 'application/xml' },
    `<${root}><${name}>${value}</${name}></${root}>`,
  );

/** Version 4 of the signatures of S3. */
function demandSignature({ call, query, headers }: ReceivedRequest) {
  const [method, path] = call.split(' ');
  // If the header doesn't have this form, the signature stays undefined and the last check fails.
  const [, signedNames = '', signature] =
    /SignedHeaders=([^,]+), ?Signature=(\w+)$/.exec(headers.authorization ?? '') ?? [];
  const time = String(headers['x-amz-date']);
  // The first eight characters of the time are the day, for which the derived key holds.
  const scope = [time.slice(0, 8), supportRegion, 's3', 'aws4_request'];
  // The canonical request, line by line. Sender and receiver must build the same text, hence the
  // sorted query, the headers in the order in which they were named, and the empty line after
  // them.
  const signed = [
    method,
    path,
    new URLSearchParams(Object.entries(query).sort()),
    ...signedNames.split(';').map(name => `${name}:${headers[name]}`),
    '',
    signedNames,
    headers['x-amz-content-sha256'],
  ].join('\n');
  const digest = createHash('sha256').update(signed).digest('hex');
  // Each digest is the key of the next step: from the secret through day, region, service and the
  // closing word to the text that is signed. The last digest is the signature, so the order must
  // stay.
  const expected = [
    ...scope,
    ['AWS4-HMAC-SHA256', time, scope.join('/'), digest].join('\n'),
  ].reduce(
    (key: Buffer, text) => createHmac('sha256', key).update(text).digest(),
    Buffer.from(`AWS4${supportSecret}`),
  );
  // Between the equals sign and the slash the id must stand whole, not as part of a longer one.
  demand(headers.authorization?.includes(`=${supportKeyId}/`), 'the id of the storage key');
  demand(signature === expected.toString('hex'), 'the signature of the storage key');
}

/** Takes diagnostic reports, and archives into a bucket. */
export class Support {
  /** By their codes. */
  readonly reports = new Map<string, string>();
  /** By their keys. */
  readonly archives = new Map<string, Buffer>();
  /** The parts of unfinished uploads. */
  private readonly uploads = new Map<string, Buffer[]>();

  readonly routes: Routes = {
    'POST /api/v6/desktop/reports': request => {
      demand(!request.token(), 'no authorization');
      const code = randomUUID();
      this.reports.set(code, request.fields('multipart', 'content').content);
      return { report_code: code };
    },
    [`PUT /${supportBucket}/:key`]: (request, key) => {
      demandSignature(request);
      const { query, bytes } = request;
      // An upload id marks a part, whose number counts from 1. Without one the body is the whole
      // archive.
      if (query.uploadId)
        this.partsOf(request)[Number(request.parameter('partNumber')) - 1] = bytes;
      else this.archives.set(key, bytes);
      return new Reply(200, { etag: tagOf(bytes) });
    },
    [`POST /${supportBucket}/:key`]: (request, key) => {
      demandSignature(request);
      if ('uploads' in request.query) {
        const id = randomUUID();
        this.uploads.set(id, []);
        return xml('InitiateMultipartUploadResult', 'UploadId', id);
      }
      const whole = Buffer.concat(this.partsOf(request));
      this.archives.set(key, whole);
      return xml('CompleteMultipartUploadResult', 'ETag', tagOf(whole));
    },
    [`DELETE /${supportBucket}/:key`]: request => {
      demandSignature(request);
      // An unknown id is no error here, so aborting twice gets the same answer.
      this.uploads.delete(request.parameter('uploadId'));
      return noContent();
    },
  };

  /**
   * Gives the stored list itself, not a copy: the PUT route writes its parts into it.
   */
  private partsOf(request: ReceivedRequest) {
    const parts = this.uploads.get(request.parameter('uploadId'));
    demand(parts, 'an upload that has begun');
    return parts;
  }
}
