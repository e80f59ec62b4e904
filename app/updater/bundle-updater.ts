import { existsSync, readFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { describeFailure } from 'util/requests';
import type { BundleSet, BundleStore } from './bundle-store';
import type { UpdateContext } from './context';
import { hasPublicKey } from './signed-document';

/** The pages and the worker of this run. */
export interface Bundles {
  /** Holds `pages` and `worker`. */
  folder: string;
  /** The names of the files that stand for these bundles. */
  getBundleNames(names: string[]): Record<string, unknown>;
  /** The worker runs: later starts can fall back to these. */
  confirm(): Promise<void>;
  /** After a failed start. The next one downloads them afresh, and one after a second failure takes others. */
  discard(): Promise<void>;
}

/** Fails only when the installation has no manifest. */
export async function bundleUpdater(context: UpdateContext): Promise<Bundles> {
  const { folders, log } = context;
  const bundlesFolder = join(folders.userData, 'bundles');
  const built = join(folders.app, 'dist');
  const installed: BundleSet = {
    folder: built,
    manifest: JSON.parse(readFileSync(join(built, 'manifest.json'), 'utf8')),
  };

  let set = installed;
  let store: BundleStore | undefined;
  try {
    if (!isLocalOnly(context)) {
      const { findNewestSet } = await import('./bundle-download');
      ({ set, store } = await findNewestSet(context, installed, bundlesFolder));
      log.info(set.folder === built ? 'Using local bundles' : `Using the bundles in ${set.folder}`);
    }
  } catch (error) {
    log.info('Using local bundles:', error);
  }

  return {
    folder: set.folder,
    getBundleNames: names =>
      Object.fromEntries(names.map(name => [name, Reflect.get(set.manifest, name)])),
    confirm: async () => {
      await store
        ?.confirm(set)
        .catch(error => log.info('Error caching the manifest', describeFailure(error)));
    },
    discard: async () => {
      // When the installed ones fail as well, it wasn't the fault of the others.
      const discarded =
        store && set.folder !== built
          ? store.discard(set)
          : rm(bundlesFolder, { recursive: true, force: true, maxRetries: 5 });
      await discarded.catch(error => log.info('Error clearing bundle directory', error));
    },
  };
}

const isLocalOnly = ({ argv, folders }: UpdateContext) =>
  process.env.BUILD_MODE !== 'production' ||
  !hasPublicKey() ||
  argv.includes('--local-bundles') ||
  existsSync(join(folders.app, '../../force-local-bundles'));
