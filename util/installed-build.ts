import { existsSync } from 'node:fs';
import { chmod, mkdir, readFile, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { type DownloadProgress, downloadChecked } from './download';
import { importExtractZip } from './heavy-libraries';
import { replaceFile } from './replace-file';

export interface BuildManifest {
  version: string;
  /** A greater one is newer. */
  timestamp: number;
}

export interface ArchiveManifest extends BuildManifest {
  url: string;
  /** SHA-256 of the archive. */
  checksum: string;
}

interface ArchiveInstallation {
  basepath: string;
  manifest: ArchiveManifest;
  /** In place of the manifest's. */
  url?: string;
  archiveName: string;
  /** The program's name in the archive. */
  executable: string;
  onProgress?: (progress: DownloadProgress) => void;
  onStep?: (step: 'unzipping' | 'unzipped' | 'cleaning') => void;
}

const manifestPathOf = (basepath: string) => join(basepath, 'manifest.json');

export const removeTree = (path: string) => rm(path, { recursive: true, force: true });

export const makeExecutable = (path: string) => chmod(path, 0o755);

/** Null for one that is missing or damaged. */
export async function readInstalledManifest(basepath: string): Promise<BuildManifest | null> {
  try {
    const manifest = JSON.parse(await readFile(manifestPathOf(basepath), 'utf8'));
    return manifest.version === undefined ? null : manifest;
  } catch {
    return null;
  }
}

export const writeInstalledManifest = (basepath: string, manifest: BuildManifest) =>
  replaceFile(manifestPathOf(basepath), JSON.stringify(manifest));

/** Also for an older version: the server may take a build back. */
export const replacesBuild = (fetched: BuildManifest, installed: BuildManifest) =>
  fetched.version !== installed.version || fetched.timestamp > installed.timestamp;

export async function unzipBuild(zipPath: string, unzipPath: string) {
  const extractZip = await importExtractZip();
  await extractZip(zipPath, { dir: unzipPath, refuseLinks: true });
}

/** Puts the archive's content in the place of "bin". After a failure the installed build is as it was. */
export async function installArchive(installation: ArchiveInstallation) {
  const { basepath, manifest, url = manifest.url, onProgress, onStep } = installation;
  if (!/^[\w.+ -]+$/.test(manifest.version ?? ''))
    throw new Error(`The version ${JSON.stringify(manifest.version)} is no plain name`);
  const archive = join(basepath, installation.archiveName);
  const unpacked = join(basepath, `bin-${manifest.version}`);

  await mkdir(basepath, { recursive: true });
  try {
    await downloadChecked(url, archive, manifest.checksum, { onProgress });
    console.info('download complete');

    console.info('unzipping archive...');
    onStep?.('unzipping');
    await removeTree(unpacked);
    await unzipBuild(archive, unpacked);
    await makeExecutable(join(unpacked, installation.executable));
    console.info('unzip complete');
    onStep?.('unzipped');

    await swapIn(unpacked, basepath);
  } finally {
    await Promise.all([archive, unpacked].map(removeTree));
  }
  console.info('cleaning up...');
  onStep?.('cleaning');
  await removeTree(join(basepath, 'bin.bkp'));
  console.info('updating manifest...');
  await writeInstalledManifest(basepath, manifest);
  console.info('update complete');
}

async function swapIn(unpacked: string, basepath: string) {
  const [bin, backup] = [join(basepath, 'bin'), join(basepath, 'bin.bkp')];
  const hadBuild = existsSync(bin);
  if (hadBuild) {
    console.info('backing up outdated version...');
    await removeTree(backup);
    await rename(bin, backup);
  }
  console.info('swapping new version...');
  try {
    await rename(unpacked, bin);
  } catch (error) {
    if (hadBuild) await rename(backup, bin);
    throw error;
  }
}
