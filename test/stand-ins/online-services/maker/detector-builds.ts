import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { buffer } from 'node:stream/consumers';
import { ZipFile } from 'yazl';
import { picture } from '../pages';
import { Refusal, Reply } from '../replies';
import type { Routes } from '../server';

interface Build {
  version?: string;
  timestamp?: number;
  /** In place of the archive's own. */
  checksum?: string;
  /** A module for Node, in place of the detector that finds marked frames. */
  script?: string;
}

const starter = `#!/bin/sh\nexec '${process.execPath}' "$(dirname "$0")/detector.mjs" "$@"\n`;

function need<Found>(found: Found | undefined): Found {
  if (!found) throw new Refusal(404, 'There is no such file');
  return found;
}

/** The builds of the program that finds highlights, none at first, and the pictures of its games. */
export class DetectorBuilds {
  private latest?: { manifest: object; archive: Buffer };

  readonly routes: Routes = {
    'GET /:environment/manifest_linux_x86_64.json': ({ origin }) => ({
      ...need(this.latest).manifest,
      url: `${origin}/detector.zip`,
    }),
    'GET /detector.zip': () =>
      new Reply(200, { 'content-type': 'application/zip' }, need(this.latest).archive),
    'GET /static/imgs/game-thumbnails/:game.png': (_, game) => picture(game),
    'GET /static/imgs/hero-images/:game.png': (_, game) => picture(game),
    'GET /media/example-videos/:name': () => need(undefined),
  };

  async publish({ script, ...fields }: Build = {}) {
    const detector = script ?? readFileSync(new URL('../../detector.mjs', import.meta.url));
    const zip = new ZipFile();
    zip.addBuffer(Buffer.from(starter), 'app.exe');
    zip.addBuffer(Buffer.from(detector), 'detector.mjs');
    zip.end();
    const archive = await buffer(zip.outputStream);
    const checksum = createHash('sha256').update(archive).digest('hex');
    this.latest = { archive, manifest: { version: '1.0.0', timestamp: 1, checksum, ...fields } };
  }
}
