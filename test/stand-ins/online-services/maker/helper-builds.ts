/*
 * Serves two sets of builds to the programs that update themselves from them. Publishing replaces
 * a manifest together with its contents, and the routes read both at each request, so a running
 * server offers the new build at once. The avatar goes out file by file, the vision program as one
 * zip archive.
 */
import { buffer } from 'node:stream/consumers';
import { ZipFile } from 'yazl';
import { demand, Refusal, Reply } from '../replies';
import type { Routes, Service } from '../server';
import { digestOf } from './updates';

const serving = (routes: Routes): Service => ({ routes, describe: ({ message }) => ({ message }) });

/**
 * Only undefined means that nothing was published there. An empty file is still answered with 200.
 */
function download(content: string | Buffer | undefined) {
  if (content === undefined) throw new Refusal(404, 'There is no such file');
  return new Reply(200, { 'content-type': 'application/octet-stream' }, content);
}

/** The builds of the avatar and of the vision program, each on a server of its own. */
export class HelperBuilds {
  avatarManifest = { version: '0', timestamp: 0, files: {} };
  visionManifest = { version: '0', timestamp: 0, checksum: '' };
  private avatarFiles = new Map<string, string>();
  private visionArchive: Buffer | undefined;

  readonly servers = {
    avatarBuilds: serving({
      'GET /:channel/manifest.json': ({ headers }) => {
        demand(headers['cache-control'] === 'no-cache', 'a request past the caches');
        return this.avatarManifest;
      },
      'GET /:channel/*': (request, _, path) => {
        request.parameter('t');
        return download(this.avatarFiles.get(path));
      },
    }),
    visionBuilds: serving({
      'GET /:channel/manifest_win_x86_64.json': request => {
        request.parameter('t');
        return { ...this.visionManifest, url: `${request.origin}/vision.zip` };
      },
      'GET /vision.zip': request => {
        request.parameter('t');
        return download(this.visionArchive);
      },
    }),
  };

  /** Contents by their paths, with backslashes. */
  publishAvatar(version: string, contents: Record<string, string>) {
    const entries = Object.entries(contents);
    const files = entries.map(([path, text]) => [
      path,
      { size: Buffer.byteLength(text), hash: digestOf(text) },
    ]);
    this.avatarManifest = { version, timestamp: Date.now(), files: Object.fromEntries(files) };
    // The manifest keeps the paths as given, while requests come with slashes: `\bin\a.txt` is
    // looked up as `bin/a.txt`.
    this.avatarFiles = new Map(
      entries.map(([path, text]) => [path.replace(/^\\+/, '').replaceAll('\\', '/'), text]),
    );
  }

  async publishVision(version: string, contents: Record<string, string>, mode = 0o100644) {
    const zip = new ZipFile();
    for (const [name, text] of Object.entries(contents))
      zip.addBuffer(Buffer.from(text), name, { mode });
    // Without this the output stream never ends, and the next line would wait forever.
    zip.end();
    this.visionArchive = await buffer(zip.outputStream);
    // No await stands between archive and manifest, so no request sees a new one beside an old
    // one.
    this.visionManifest = {
      version,
      timestamp: Date.now(),
      checksum: digestOf(this.visionArchive),
    };
  }
}
