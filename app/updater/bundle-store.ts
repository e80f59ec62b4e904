import { constants, existsSync } from 'node:fs';
import {
  appendFile,
  copyFile,
  mkdir,
  readdir,
  readFile,
  rm,
  stat,
  symlink,
  writeFile,
} from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { isDeepEqual } from 'util/deep-equal';
import { getChecksum } from 'util/download';
import { removeTree } from 'util/installed-build';
import { pmap } from 'util/pmap';
import { replaceFile } from 'util/replace-file';
import { type BundleManifest, idOf, openManifest, setFolders } from './bundle-manifest';
import type { UpdateContext } from './context';
import type { SignedDocument } from './signed-document';

export interface BundleSet {
  /** Holds `pages` and `worker`. */
  folder: string;
  manifest: BundleManifest;
  /** None for the installed one, unless it is also what was published. */
  document?: SignedDocument;
}

/** Puts a checked file at `target`, or throws. */
export type FetchFile = (path: string, target: string, signal: AbortSignal) => Promise<void>;

const filesAtOnce = 6;
const mostFailures = 2;

/**
 * The downloaded sets of this version. Each has a folder and a signature, named after its manifest, so
 * that the one rename of `manifest.json` leads from the old set to the new. It names the last one that
 * has started.
 */
export class BundleStore {
  private readonly folder: string;
  private readonly manifestFile: string;

  constructor(
    private readonly bundlesFolder: string,
    private readonly installed: BundleSet,
    private readonly context: UpdateContext,
  ) {
    this.folder = join(bundlesFolder, context.version);
    this.manifestFile = join(this.folder, 'manifest.json');
  }

  /** Null without one that still counts. */
  async readCached(): Promise<SignedDocument | null> {
    const { log, version } = this.context;
    if (!existsSync(this.manifestFile)) {
      log.info('Cached manifest was not found');
      return null;
    }
    try {
      const bytes = await readFile(this.manifestFile);
      const cached = { bytes, signature: await readFile(`${this.folderOf(bytes)}.sig`) };
      openManifest(cached, version);
      return cached;
    } catch (error) {
      log.info('Got malformed cached manifest.json', String(error));
      return null;
    }
  }

  /** False for one that has failed to start twice in a row. */
  async isTrusted({ bytes }: SignedDocument): Promise<boolean> {
    const failures = await stat(this.failuresOf(bytes)).catch(() => null);
    return !failures || failures.size < mostFailures;
  }

  /** It has started: later starts can fall back to it. */
  async confirm({ document }: BundleSet) {
    if (!document) return;
    const { bytes, signature } = document;
    await rm(this.failuresOf(bytes), { force: true });
    if ((await readFile(this.manifestFile).catch(() => null))?.equals(bytes)) return;
    await replaceFile(`${this.folderOf(bytes)}.sig`, signature);
    await replaceFile(this.manifestFile, bytes);
    await this.keepOnly([document]);
  }

  /** It didn't start. */
  async discard({ document, folder }: BundleSet) {
    if (document) await appendFile(this.failuresOf(document.bytes), '!');
    await removeTree(folder);
  }

  /** Removes the sets of other versions, and of this one all but these. */
  async keepOnly(documents: SignedDocument[]) {
    await mkdir(this.folder, { recursive: true });
    await removeOthers(this.bundlesFolder, [this.context.version]);
    const kept = documents
      .map(({ bytes }) => idOf(bytes))
      .flatMap(id => [id, `${id}.sig`, `${id}.failures`]);
    await removeOthers(this.folder, ['manifest.json', ...kept]);
  }

  /** Throws unless every file is in place and has its digest. What `earlier` has is not fetched again. */
  async assemble(
    document: SignedDocument,
    fetchFile: FetchFile,
    earlier?: SignedDocument | null,
  ): Promise<BundleSet> {
    const set = this.setOf(document);
    const { folder, manifest } = set;
    if (isDeepEqual(manifest.files, this.installed.manifest.files)) {
      return { ...this.installed, document };
    }

    await mkdir(folder, { recursive: true });
    await removeStrays(folder, Object.keys(manifest.files));
    const sources = earlier ? [this.installed, this.setOf(earlier)] : [this.installed];
    // The others end before the failure is told: none may write while another set is looked at.
    const failure = new AbortController();
    const resolve = async ([path, digest]: [string, string]) => {
      const target = join(folder, path);
      if (failure.signal.aborted || (await this.validateFile(target, digest))) return;
      await mkdir(dirname(target), { recursive: true });
      for (const source of sources) {
        if ((await copyFrom(source, digest, target)) && (await this.validateFile(target, digest))) {
          return;
        }
      }
      await fetchFile(path, target, failure.signal);
    };
    await pmap(
      Object.entries(manifest.files),
      file => resolve(file).catch(error => failure.abort(error)),
      { concurrency: filesAtOnce },
    );
    failure.signal.throwIfAborted();
    await this.linkInstallation(folder);
    return set;
  }

  private folderOf(manifestBytes: Buffer) {
    return join(this.folder, idOf(manifestBytes));
  }

  /** A character for each. */
  private failuresOf(manifestBytes: Buffer) {
    return `${this.folderOf(manifestBytes)}.failures`;
  }

  private setOf(document: SignedDocument): BundleSet {
    const manifest = openManifest(document, this.context.version);
    return { folder: this.folderOf(document.bytes), manifest, document };
  }

  private async validateFile(path: string, digest: string) {
    const found = await getChecksum(path, 'sha256').catch(() => null);
    if (found === null || found === digest) return found !== null;
    this.context.log.info(`Checksum mismatch for ${path}: expected ${digest}, got ${found}`);
    await removeTree(path);
    return false;
  }

  /** A worker looks beside itself for the programs that it starts, and above itself for packages. */
  private async linkInstallation(folder: string) {
    const link = (from: string, name: string) =>
      symlink(join(from, name), join(folder, name), 'junction');
    for (const entry of await readdir(this.installed.folder, { withFileTypes: true })) {
      if (entry.isFile() || setFolders.includes(entry.name)) continue;
      await link(this.installed.folder, entry.name);
    }
    await link(this.context.folders.app, 'node_modules');
    await writeFile(join(folder, 'package.json'), JSON.stringify({ type: 'module' }));
  }
}

async function copyFrom(
  { folder, manifest: { files } }: BundleSet,
  digest: string,
  target: string,
) {
  const path = Object.keys(files).find(path => files[path] === digest);
  if (!path) return false;
  return copyFile(join(folder, path), target, constants.COPYFILE_FICLONE).then(
    () => true,
    () => false,
  );
}

async function removeOthers(folder: string, kept: string[]) {
  for (const name of await readdir(folder)) {
    if (!kept.includes(name)) await removeTree(join(folder, name));
  }
}

/** What the manifest doesn't name could be loaded unchecked. Links go too, and are never followed. */
async function removeStrays(folder: string, paths: string[], prefix = '') {
  for (const entry of await readdir(join(folder, prefix), { withFileTypes: true })) {
    const path = prefix + entry.name;
    if (entry.isDirectory() && paths.some(listed => listed.startsWith(`${path}/`))) {
      await removeStrays(folder, paths, `${path}/`);
    } else if (!entry.isFile() || !paths.includes(path)) {
      await removeTree(join(folder, path));
    }
  }
}
