import { createHash, generateKeyPairSync, sign } from 'node:crypto';
import { Refusal, Reply } from '../replies';
import type { ReceivedRequest } from '../request';
import type { Routes } from '../server';

type Contents = Record<string, string | Buffer>;

export const digestOf = (content: string | Buffer) =>
  createHash('sha256').update(content).digest('hex');

export const digestsOf = (contents: Contents) =>
  Object.fromEntries(Object.entries(contents).map(([path, content]) => [path, digestOf(content)]));

/** What the maker signs and publishes for the updaters; nothing at first. */
export class Updates {
  /** By path, without its first slash. */
  readonly files = new Map<string, Buffer>();
  /** Ids of the users whom a restricted release reaches. */
  readonly eligibleUsers = new Set<number>();
  private readonly keys = generateKeyPairSync('ed25519');

  private readonly send = ({ call }: ReceivedRequest) => {
    const content = this.files.get(decodeURIComponent(call.slice('GET /'.length)));
    if (!content) throw new Refusal(404, 'There is no such file');
    return new Reply(200, { 'content-type': 'application/octet-stream' }, content);
  };

  readonly routes: Routes = {
    'GET /latest.json*': this.send,
    'GET /preview.json*': this.send,
    'GET /:channel-updater.exe': this.send,
    'GET /desktop-*': this.send,
    'GET /:version/bundles/*': this.send,
    'GET /api/v5/tarvo/is-rollout-eligible/:id': (_, id) => ({
      success: true,
      isEligible: this.eligibleUsers.has(Number(id)),
    }),
  };

  /** The hosts of a studio, with the setting that makes it ask for updates. */
  trustedIn(hosts: string, settings: object = {}) {
    const key = this.keys.publicKey.export({ type: 'spki', format: 'der' }).toString('base64');
    return JSON.stringify({ ...JSON.parse(hosts), updatePublicKey: key, ...settings });
  }

  /** For Windows: the version file of a channel, and its updater. */
  publishVersion(channel: string, fields: object, updater: string) {
    const name = `${channel}-updater.exe`;
    this.files.set(name, Buffer.from(updater));
    this.publishSigned(`${channel}.json`, { files: digestsOf({ [name]: updater }), ...fields });
  }

  /** For macOS: the feed of a channel, and its installer. */
  publishFeed(channel: string, version: string, installer: string, fields: object = {}) {
    const file = `${channel}-${version}.pkg`;
    this.files.set(file, Buffer.from(installer));
    this.publishSigned(`${channel}.json`, {
      version,
      file,
      sha256: digestOf(installer),
      ...fields,
    });
  }

  /** The pages and the worker, in the folder of a version. */
  publishSet(folder: string, contents: Contents, fields: object, name = 'manifest.json') {
    for (const [path, content] of Object.entries(contents)) {
      this.files.set(`${folder}/bundles/${path}`, Buffer.from(content));
    }
    this.publishSigned(`${folder}/bundles/${name}`, { ...fields, files: digestsOf(contents) });
  }

  /** Changes one byte of it, such that JSON stays JSON. */
  tamperWith(path: string) {
    const content = Buffer.from(this.files.get(path)!);
    content[content.length - 4] ^= 1;
    this.files.set(path, content);
  }

  private publishSigned(path: string, document: object) {
    const bytes = Buffer.from(JSON.stringify(document));
    this.files.set(path, bytes);
    this.files.set(`${path}.sig`, sign(null, bytes, this.keys.privateKey));
  }
}
