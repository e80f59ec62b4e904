/*
 * Decides before the start whether an updater runs first, and otherwise calls `startApp` directly.
 * An updater receives `startApp` and from then on is the one to call it.
 */
import { join } from 'node:path';
import { releaseChannelOf } from 'app/main/build-info';
import { getAddress } from 'services/hosts/addresses';
import type { StartApp, UpdateContext } from './context';

/** Looks for a newer program before this one starts. On Linux the system's packages bring those. */
export async function runUpdateSteps(context: UpdateContext, startApp: StartApp) {
  let update: (() => Promise<void>) | undefined;
  try {
    update = await prepareUpdate(context, startApp);
  } catch (error) {
    context.log.info('Updates are not looked for:', error);
  }
  // Stands outside the `try`, so only a failure to prepare leads to a plain start; one from the
  // update itself reaches the caller. On macOS this returns while the check is still going on.
  await (update ?? startApp)();
}

/**
 * Gives nothing when no updater applies. `--skip-update` wins even over `TARVO_FORCE_AUTO_UPDATE`.
 */
async function prepareUpdate(context: UpdateContext, startApp: StartApp) {
  const { platform, argv, version, folders, log, exit } = context;
  const { BUILD_MODE, TARVO_FORCE_AUTO_UPDATE } = process.env;
  if (argv.includes('--skip-update')) return;
  if (BUILD_MODE !== 'production' && !TARVO_FORCE_AUTO_UPDATE) return;
  const channel = releaseChannelOf(version);

  if (platform === 'darwin') {
    const { Updater } = await import('./mac/Updater');
    return async () => new Updater(startApp, channel, context).run();
  }
  if (platform === 'win32') {
    const { bootstrap } = await import('./bootstrap');
    const info = {
      baseUrl: getAddress('productCdn'),
      version,
      exec: argv,
      cwd: process.cwd(),
      waitPids: [process.pid],
      appDir: folders.executable,
      tempDir: join(folders.temp, 'tarvo-updater'),
      cacheDir: folders.userData,
      versionFileName: `${channel}.json`,
    };
    return () => bootstrap(info, startApp, exit, log.info);
  }
}
