import { setTimeout as pause } from 'node:timers/promises';
import { getAddress } from 'services/hosts/addresses';
import { ChecksumError, downloadChecked } from 'util/download';
import { describeFailure } from 'util/requests';
import { openManifest } from './bundle-manifest';
import { type BundleSet, BundleStore, type FetchFile } from './bundle-store';
import { limits, type UpdateContext } from './context';
import { openUpdaterWindow, type UpdaterWindowHandle } from './open-window';
import { fetchSigned, type SignedDocument } from './signed-document';

const retries = 2;

interface Choice {
  set: BundleSet;
  store: BundleStore;
}

/** The set that is published now, else the last one that has started, else the installed one. */
export async function findNewestSet(
  context: UpdateContext,
  installed: BundleSet,
  bundlesFolder: string,
): Promise<Choice> {
  const { log, platform, version } = context;
  const store = new BundleStore(bundlesFolder, installed, context);
  const base = getAddress(
    'productCdn',
    `/${version}${platform === 'darwin' ? '-mac' : ''}/bundles/`,
  );
  const [published, cached] = await Promise.all([fetchManifest(context, base), store.readCached()]);

  let isStillDownloading = false;
  if (published && !(await store.isTrusted(published))) {
    log.info('The published bundles are skipped: they have failed to start twice');
  } else if (published) {
    try {
      await store.keepOnly(cached ? [published, cached] : [published]);
      const silence = watchForSilence();
      const fetchFile = downloaderOf(context, base, published, silence.interrupt);
      const download = store.assemble(published, fetchFile, cached);
      const set = await withWindowIfSlow(context, Promise.race([download, silence.began]));
      if (set) return { set, store };
      isStillDownloading = true;
      log.info('Nothing arrives: the download goes on for the next start');
      void download.then(
        () => log.info('The bundles of the next start are complete'),
        error => log.info('Failed to download 1 or more bundles', describeFailure(error)),
      );
    } catch (error) {
      log.info('Failed to download 1 or more bundles', describeFailure(error));
    }
  }
  // Two may not write to one folder.
  if (cached && !(isStillDownloading && cached.bytes.equals(published!.bytes))) {
    try {
      const set = await store.assemble(cached, path =>
        Promise.reject(new Error(`${path} is missing`)),
      );
      return { set, store };
    } catch (error) {
      log.info('Failed to load cached bundles', describeFailure(error));
    }
  }
  return { set: installed, store };
}

/** `began` settles when it wasn't interrupted for a while. */
function watchForSilence() {
  let interrupt = () => {};
  const began = new Promise<null>(resolve => {
    const timer = setTimeout(resolve, limits.silence, null);
    interrupt = () => void timer.refresh();
  });
  return { began, interrupt };
}

async function fetchManifest({ argv, version, log }: UpdateContext, base: string) {
  try {
    const name = argv.includes('--bundle-qa') ? 'manifest-qa.json' : 'manifest.json';
    const document = await fetchSigned(base + name);
    openManifest(document, version);
    return document;
  } catch (error) {
    if (error instanceof Response)
      log.info('Bundle manifest not available, got status:', error.status);
    else log.info('Bundle manifest fetch error', describeFailure(error));
    return null;
  }
}

function downloaderOf(
  { version, log }: UpdateContext,
  base: string,
  document: SignedDocument,
  onProgress: () => void,
): FetchFile {
  const { files } = openManifest(document, version);
  return async (path, target, givenUp) => {
    const address = base + path.split('/').map(encodeURIComponent).join('/');
    for (let retriesLeft = retries; ; retriesLeft--) {
      const timeout = AbortSignal.timeout(limits.file);
      const signal = AbortSignal.any([givenUp, timeout]);
      try {
        await downloadChecked(address, target, files[path], { signal, onProgress });
        return log.info('Downloaded', address);
      } catch (error) {
        if (timeout.aborted) log.info('Operation timed out...');
        if (!givenUp.aborted) log.info('Failed to download', address, describeFailure(error));
        if (error instanceof ChecksumError) {
          throw new Error(
            `File failed to validate: expected ${error.expected}, got ${error.found}`,
          );
        }
        if (signal.aborted || retriesLeft === 0) throw error;
      }
      log.info('Operation failed but will be retried in 3 seconds...');
      await pause(limits.retryPause, undefined, { signal: givenUp });
    }
  };
}

async function withWindowIfSlow<Result>(context: UpdateContext, work: Promise<Result>) {
  let window: UpdaterWindowHandle | undefined;
  const timer = setTimeout(() => {
    window = openUpdaterWindow(context, { alwaysOnTop: true });
  }, limits.unseenDownload);
  try {
    return await work;
  } finally {
    clearTimeout(timer);
    await window?.close();
  }
}
