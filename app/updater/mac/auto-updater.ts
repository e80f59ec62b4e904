import { execFile } from 'node:child_process';
import { EventEmitter } from 'node:events';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import semver from 'semver';
import { getAddress } from 'services/hosts/addresses';
import { downloadChecked } from 'util/download';
import { removeTree } from 'util/installed-build';
import type { UpdateContext } from '../context';
import { fetchSigned, hasPublicKey, openSigned } from '../signed-document';

/** The newest release of a channel. */
interface Feed {
  version: string;
  /** The name of its installer, which lies beside the feed. */
  file: string;
  sha256: string;
}

interface Notifications {
  'update-available': [{ version: string }];
  'update-not-available': [];
  'download-progress': [{ percent: number }];
  'update-downloaded': [];
  error: [unknown];
}

/** Reads the feed of a channel, downloads a newer release by itself, and installs it when asked. */
export class AutoUpdater extends EventEmitter<Notifications> {
  channel = '';
  private installer = '';
  private readonly folder: string;

  constructor(private readonly context: UpdateContext) {
    super();
    this.folder = join(context.folders.userData, 'installer');
  }

  /** Only what goes wrong after an update was found is an "error"; the rest rejects. */
  async checkForUpdates() {
    if (!hasPublicKey()) throw new Error('The installation has no key for updates');
    // The installer of an earlier start has done its work, or never will.
    await removeTree(this.folder);
    const address = getAddress('productCdn', `/${this.channel}.json`);
    const feed = openSigned<Feed>(await fetchSigned(address));
    if (!semver.gt(feed.version, this.context.version)) {
      this.emit('update-not-available');
      return;
    }
    if (!/^\w[\w .+-]*$/.test(feed.file ?? '')) throw new Error('The feed names no installer');
    this.emit('update-available', { version: feed.version });
    this.download(feed).catch(error => this.emit('error', error));
  }

  async quitAndInstall() {
    try {
      await promisify(execFile)('open', [this.installer]);
      this.context.exit();
    } catch (error) {
      this.emit('error', error);
    }
  }

  private async download({ file, sha256 }: Feed) {
    await mkdir(this.folder, { recursive: true });
    const path = join(this.folder, file);
    await downloadChecked(getAddress('productCdn', `/${encodeURIComponent(file)}`), path, sha256, {
      onProgress: ({ percent }) => this.emit('download-progress', { percent: percent * 100 }),
    });
    this.installer = path;
    this.emit('update-downloaded');
  }
}
