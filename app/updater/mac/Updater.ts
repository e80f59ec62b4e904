/*
 * Turns the events of `AutoUpdater` into one of two ends: the studio starts, or an installer is
 * opened and the program exits. Until an update is found, failures lead to `finish` and the studio
 * starts anyway. After that a window shows `updateState`, and failures are shown there instead.
 */
import { productName } from 'app/main/build-info';
import { showErrorBox } from 'app/main/error-box';
import { describeFailure } from 'util/requests';
import type { StartApp, UpdateContext } from '../context';
import { openUpdaterWindow, type UpdaterWindowHandle } from '../open-window';
import type { UpdateState } from '../window/state';
import { AutoUpdater } from './auto-updater';

const oldestKernel = 19;
const outdatedText = `You are on a very old version of macOS. Please update macOS to continue using ${productName}. Your current version is outdated and is no longer compatible with Quillmarch services.`;

/** On macOS: installs a newer release, or starts the studio. */
export class Updater {
  private readonly channel: string;
  private readonly autoUpdater: AutoUpdater;
  private updateState: UpdateState = {};
  private finished = false;
  private window?: UpdaterWindowHandle;

  constructor(
    private readonly startApp: StartApp,
    channel: string,
    private readonly context: UpdateContext,
  ) {
    // For a channel `x` on arm64 the feed is `/desktop-arm64-x.json`.
    this.channel = context.arch === 'arm64' ? `arm64-${channel}` : channel;
    this.autoUpdater = new AutoUpdater(context);
  }

  run() {
    const { release, log, exit } = this.context;
    // `23.1.0` gives 23 and passes, while `18.7.0` gives 18 and ends the program after the
    // message. A release that isn't a number compares as false and passes too.
    if (release && Number(release.slice(0, 2)) < oldestKernel) {
      void showErrorBox(productName, outdatedText).then(exit);
      return;
    }
    // Has to come before the check, which emits its results while it runs; an `error` event
    // without a listener would throw.
    this.bindListeners();
    this.autoUpdater.channel = `desktop-${this.channel}`;
    this.autoUpdater.checkForUpdates().catch(error => {
      log.info('Updater: Error', describeFailure(error));
      this.finish();
    });
  }

  private bindListeners() {
    const { autoUpdater } = this;
    const { log, exit } = this.context;
    autoUpdater.on('update-available', ({ version }) => {
      log.info('Updater: Update available', version);
      this.initWindow();
      this.pushState({ version, percent: 0 });
    });
    autoUpdater.on('update-not-available', () => {
      log.info('Updater: Update not found');
      this.finish();
    });
    autoUpdater.on('download-progress', ({ percent }) => {
      // A release comes in thousands of pieces.
      if (Math.floor(percent) === Math.floor(this.updateState.percent ?? 0)) return;
      log.info('Updater: Download progress', Math.floor(percent));
      // 41.2 followed by 41.9 is dropped above, and 42 gets here. Only exactly 100 counts as
      // installing.
      this.pushState(percent === 100 ? { percent, installing: true } : { percent });
    });
    autoUpdater.on('update-downloaded', () => {
      log.info('Updater: Update successfully downloaded');
      this.pushState({ installing: true });
      void autoUpdater.quitAndInstall();
    });
    autoUpdater.on('error', async error => {
      log.info('Updater: Error', describeFailure(error));
      // The version and the percentage stay in the state, as changes are merged into it.
      this.pushState({ error: true });
      // Without a window nobody could close it.
      if (!(await this.window?.isOpen)) exit();
    });
  }

  private initWindow() {
    this.window = openUpdaterWindow(this.context, { getState: () => this.updateState });
  }

  private pushState(change: UpdateState) {
    this.updateState = { ...this.updateState, ...change };
    this.window?.pushState();
  }

  /** Only while checking, when there is no window yet. */
  private finish() {
    if (this.finished) return;
    // Set before the call: if `startApp` throws inside a listener, the check rejects and comes
    // here again, and must not start the studio twice.
    this.finished = true;
    this.startApp();
  }
}
