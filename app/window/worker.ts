import { inspect } from 'node:util';
import { IPC, NodeObs } from 'obs-api';
import type { AppService } from 'services/app';
import { getCrashUploadAddress, getIngestServer } from 'services/hosts/addresses';
import type { I18nService } from 'services/i18n';
import type { ObsUserPluginsService } from 'services/obs-user-plugins';
import type { ServicesManager } from 'services/services-manager';
import { startServices } from 'services/start';
import { getBuildId } from 'services/utils/build-id';
import { startErrorReports } from 'shell/client/error-reports';
import { attachShell, getIpc, getStartRecord } from 'shell/client/ipc';
import { connectWorker } from 'shell/client/worker';
import { isDevelopment } from 'util/build-mode';
import { logRequests } from 'util/send-request';
import { relayConsole, reportUncaught } from './logging';

const failedStarts: Record<number, string> = {
  [-2]: 'Failed to initialize Quillmarch Rirevur. Your video drivers may be out of date, or Quillmarch Rirevur may not be supported on your system.',
};
const unknownFailure = 'An unknown error was encountered while initializing Quillmarch Rirevur.';

function startLog() {
  // The terminal can be closed. Each word about that would be the next failure.
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => undefined);
  relayConsole(value => inspect(value));
  startErrorReports();
  // A fault in one service must not take the user's stream down with it.
  process.on('uncaughtException', reportUncaught);
  process.on('unhandledRejection', reason => console.error(reason));
  if (getStartRecord().argv.includes('--network-logging')) logRequests(console.log);
  console.log(`Bundle Id: ${getBuildId()}`);
}

async function startEngine(manager: ServicesManager): Promise<boolean> {
  const { env, paths } = getStartRecord();
  IPC.host(env.IPC_UUID);
  NodeObs.SetWorkingDirectory(paths.app);
  NodeObs.SetIngestServers({
    twitch: getIngestServer('twitchIngest'),
    youtube: getIngestServer('youtubeIngest'),
    youtubeBackup: getIngestServer('youtubeBackupIngest'),
    facebook: getIngestServer('facebookIngest'),
    trovo: getIngestServer('trovoIngest'),
  });
  const plugins = manager.initService('ObsUserPluginsService') as ObsUserPluginsService;
  await plugins.initialize();
  const result = NodeObs.OBS_API_initAPI(
    'en-US',
    paths.userData,
    env.TARVO_VERSION,
    getCrashUploadAddress(),
  );
  if (result === 0) return true;

  const message = failedStarts[result] ?? unknownFailure;
  console.error(`The engine could not start (${result}): ${message}`);
  getIpc().send('unregister-in-crash-handler', { pid: process.pid });
  NodeObs.InitShutdownSequence();
  IPC.disconnect();
  getIpc().send('shutdownComplete', { title: 'Initialization Error', text: message });
  return false;
}

async function start() {
  const { ipc, record } = await connectWorker();
  attachShell(ipc, record);
  startLog();
  try {
    const { manager } = await startServices();
    if (!isDevelopment()) {
      getIpc().send('register-in-crash-handler', { pid: process.pid, critical: false });
    }
    manager.initService('WindowsService');
    const appService = manager.initService('AppService') as AppService;
    if (!(await startEngine(manager))) return;
    (manager.initService('I18nService') as I18nService).load();
    await appService.load();
  } catch (error) {
    // Nobody would ever answer the windows.
    getIpc().send('startupError', inspect(error));
  }
}

void start();
