import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { mkdir, rm, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { promisify } from 'node:util';
import { downloadChecked } from 'util/download';
import { makeExecutable } from 'util/installed-build';
import { describeFailure } from 'util/requests';
import type { StartApp } from './context';
import { type LogLine, Rollout, type VersionInfo } from './rollout';
import { fetchSigned, hasPublicKey, openSigned } from './signed-document';

interface UpdateInfo {
  /** Without a slash at its end. */
  baseUrl: string;
  version: string;
  /** The command line, the executable first. */
  exec: string[];
  cwd: string;
  waitPids: number[];
  appDir: string;
  tempDir: string;
  cacheDir: string;
  versionFileName: string;
}

const processListLimit = 10_000;

/** On Windows another program replaces this one. Calls either `startApp` or `exit`. */
export async function bootstrap(
  info: UpdateInfo,
  startApp: StartApp,
  exit: () => void,
  log: LogLine,
) {
  const shouldEnd = await entry(info, log).catch(error => log(describeFailure(error)));
  if (shouldEnd) {
    log('Closing for update...');
    exit();
  } else {
    log('App will start without updating.');
    await startApp();
  }
}

/** Whether the program has to end. */
async function entry(info: UpdateInfo, log: LogLine): Promise<boolean> {
  if (!hasPublicKey()) return false;
  log('Starting update check:', info);
  const latest = await getLatestVersionInfo(info, log);
  if (!latest) {
    log('Aborting update to due failure fetching latest version information.');
    return false;
  }
  const version = await new Rollout(info, log).shouldUpdate(latest);
  if (!version) return false;

  await mkdir(info.tempDir, { recursive: true });
  const details = join(info.tempDir, info.versionFileName);
  await writeFile(details, JSON.stringify(latest));
  const path = await fetchUpdater(info, latest, log);
  if (!path) {
    log('Aborting update due to updater already running.');
    return true;
  }

  const args = [
    ...['--base-url', info.baseUrl],
    ...['--version', version],
    ...['--exec', info.exec.join(' ')],
    ...['--cwd', info.cwd],
    ...['--app-dir', info.appDir],
    '--force-temp',
    ...['--details', details],
    ...info.waitPids.flatMap(pid => ['-p', String(pid)]),
  ];
  const updater = spawn(path, args, { cwd: info.tempDir, detached: true, stdio: 'ignore' });
  await once(updater, 'spawn');
  updater.unref();
  return true;
}

async function getLatestVersionInfo({ baseUrl, versionFileName }: UpdateInfo, log: LogLine) {
  try {
    return openSigned<VersionInfo>(await fetchSigned(`${baseUrl}/${versionFileName}`));
  } catch (error) {
    if (!(error instanceof Response)) throw error;
    log(`Failed to fetch version information - ${error.status}`);
    return null;
  }
}

/** Its path; null while one is running. */
async function fetchUpdater(info: UpdateInfo, { files }: VersionInfo, log: LogLine) {
  const name = process.env.TARVO_PREVIEW ? 'preview-updater.exe' : 'latest-updater.exe';
  const path = join(info.tempDir, name);
  if (await isUpdaterRunning(path, log)) {
    log('Updater is already running, aborting fetch.');
    return null;
  }
  await downloadChecked(`${info.baseUrl}/${name}`, path, files[name]).catch(error => {
    if (!(error instanceof Response)) throw error;
    throw new Error(`Failed to fetch updater: status ${error.status}`);
  });
  await makeExecutable(path);
  return path;
}

/** Another program can have the same name: only ours holds this file. */
async function isUpdaterRunning(path: string, log: LogLine) {
  if (!existsSync(path)) return false;
  const { stdout } = await promisify(execFile)('tasklist', ['/fo', 'csv', '/nh'], {
    timeout: processListLimit,
    windowsHide: true,
  });
  for (const [, name, pid] of stdout.matchAll(/^"([^"]*)","(\d+)"/gm)) {
    if (name !== basename(path)) continue;
    log('Detected running updater process', name, pid);
    try {
      await rm(path, { force: true });
    } catch {
      return true;
    }
  }
  return false;
}
