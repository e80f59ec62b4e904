/*
 * Runs the virtual camera through the engine and keeps in its state whether it runs, what it shows
 * and whether its plugin is installed. Calls go to the engine first and change the state after
 * they succeed; the subjects then tell subscribers. Starting, stopping, installing and updating
 * run in the worker process, where the engine is called. Failures are logged, and those of
 * installing, uninstalling and starting also open a message box.
 */
import { createHash } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { NodeObs, type OutputSignalInfo } from 'obs-api';
import { Subject } from 'rxjs';
import {
  EOBSOutputType,
  ExecuteInWorkerProcess,
  Inject,
  mutation,
  StatefulService,
  ViewHandler,
} from 'services/core';
import { $t } from 'services/i18n';
import type { MessageBoxesService } from 'services/message-boxes';
import type { SettingsService } from 'services/settings';
import type { SignalsService } from 'services/signals-manager';
import type { UsageStatisticsService } from 'services/usage-statistics';
import { getOS, OS } from 'services/utils/operating-system';
import { getStartRecord } from 'shell/client/ipc';
import { describeInstallationError, InstallationErrorCodes } from './installation-errors';

export { InstallationErrorCodes };

export enum EVirtualWebcamPluginInstallStatus {
  Installed = 'installed',
  NotPresent = 'notPresent',
  Outdated = 'outdated',
}

const { Installed, NotPresent, Outdated } = EVirtualWebcamPluginInstallStatus;

/** What the camera can show, by the engine's numbers. */
export const virtualWebcamOutputTypes = { scene: 1, source: 2, program: 3 };

const { program } = virtualWebcamOutputTypes;

interface VirtualWebcamState {
  running: boolean;
  outputType: number;
  /** The id of the scene or source; empty for the program. */
  outputSelection: string;
  installStatus: EVirtualWebcamPluginInstallStatus;
}

export class VirtualWebcamViews extends ViewHandler<VirtualWebcamState> {
  get running() {
    return this.state.running;
  }

  /**
   * Text, where the state holds a number; update turns it back with Number.
   */
  get outputType(): string {
    return String(this.state.outputType);
  }

  get outputSelection() {
    return this.state.outputSelection;
  }

  get installStatus() {
    return this.state.installStatus;
  }
}

/** The program, a scene or a source as a camera for other applications. */
export class VirtualWebcamService extends StatefulService<VirtualWebcamState> {
  static override initialState: VirtualWebcamState = {
    running: false,
    outputType: program,
    outputSelection: '',
    installStatus: NotPresent,
  };

  @Inject() private messageBoxesService!: MessageBoxesService;
  @Inject() private settingsService!: SettingsService;
  @Inject() private signalsService!: SignalsService;
  @Inject() private usageStatisticsService!: UsageStatisticsService;

  /**
   * Both subjects fire after the state has changed, so a subscriber that reads the views finds the
   * new value.
   */
  runningChanged = new Subject<boolean>();
  installStatusChanged = new Subject<EVirtualWebcamPluginInstallStatus>();
  /** Only on macOS. */
  signalInfoChanged = new Subject<OutputSignalInfo>();

  override get views() {
    return new VirtualWebcamViews(this.state);
  }

  override init() {
    this.restoreChoice();
    // When the camera's output reports a code other than 0, the state must not go on saying that
    // it runs.
    this.signalsService.addCallback(({ type, code }) => {
      if (type === EOBSOutputType.VirtualCam && code) this.stop();
    });
    // On macOS the status is only asked for here. It enters the state when a signal of the created
    // camera arrives.
    if (getOS() !== OS.Mac) this.setInstallStatus();
    else if (this.getInstallStatus() === Installed) this.createMacCamera();
  }

  @ExecuteInWorkerProcess()
  getInstallStatus(): EVirtualWebcamPluginInstallStatus {
    const status = NodeObs.OBS_service_isVirtualCamPluginInstalled();
    // The engine's 2 is installed and 1 is outdated; any other number counts as not present.
    return status === 2 ? Installed : status === 1 ? Outdated : NotPresent;
  }

  @ExecuteInWorkerProcess()
  setInstallStatus() {
    // A query that throws counts as not present, and subscribers are told in that case too.
    try {
      this.SET_INSTALL_STATUS(this.getInstallStatus());
    } catch (error) {
      console.error('Error resolving install status:', error);
      this.SET_INSTALL_STATUS(NotPresent);
    }
    this.installStatusChanged.next(this.state.installStatus);
  }

  /** Lasts while the system asks for the user's password. */
  @ExecuteInWorkerProcess()
  async install() {
    if (getOS() === OS.Mac) return;
    try {
      await NodeObs.OBS_service_installVirtualCamPlugin();
    } catch (error) {
      console.error('The virtual camera could not be installed:', error);
      this.showPluginError(describeInstallationError(InstallationErrorCodes.UnknownError));
    }
    // Asked again after a failure as well, so the state follows what the engine reports and not
    // how the installation ended.
    this.setInstallStatus();
  }

  @ExecuteInWorkerProcess()
  async uninstall() {
    // No device can be removed while it is fed.
    this.stop();
    const code = await NodeObs.OBS_service_uninstallVirtualCamPlugin();
    // On a failure the state stays as it was, apart from the camera being stopped. The enum gives
    // the code's name for the log, or undefined for a code it doesn't list.
    if (code > 0) {
      console.error(
        `The virtual camera was not uninstalled: ${code} ${InstallationErrorCodes[code]}`,
      );
      this.showPluginError($t('An error has occured while uninstalling the virtual camera'));
      return;
    }
    this.SET_INSTALL_STATUS(NotPresent);
    // The state goes back to the program but keeps its selection; the engine's stored selection is
    // cleared in the next step.
    this.SET_OUTPUT(program, this.state.outputSelection);
    this.settingsService.setSettingValue('Virtual Webcam', 'OutputSelection', '');
  }

  @ExecuteInWorkerProcess()
  start() {
    // A second start would otherwise reach the engine again and count as another use.
    if (this.state.running) return;
    try {
      // After an uninstallation the engine remembers another choice than the one that the user sees.
      NodeObs.OBS_service_updateVirtualCam(this.state.outputType, this.state.outputSelection);
      NodeObs.OBS_service_startVirtualCam();
    } catch (error) {
      console.error('Caught OBS_service_startVirtualCam error:', error);
      this.showError($t('Unable to start virtual camera.\n\nPlease try again.'));
      // Running stays false, no event is sent and no use is recorded.
      return;
    }
    this.setRunning(true);
    this.usageStatisticsService.recordFeatureUsage('VirtualWebcam');
  }

  @ExecuteInWorkerProcess()
  stop() {
    // Makes it harmless to call this while the camera is off, as uninstall and the signal callback
    // in init may do.
    if (!this.state.running) return;
    NodeObs.OBS_service_stopVirtualCam();
    this.setRunning(false);
  }

  /** The type can come as text, as the views give it. */
  @ExecuteInWorkerProcess()
  update(type: number | string, selection = '') {
    // If this throws, the state keeps the former choice. The engine gets the arguments as they
    // came, while the state gets a number: '2' with a source id is stored as 2 with that id, and
    // '3' drops the selection.
    NodeObs.OBS_service_updateVirtualCam(type, selection);
    this.SET_OUTPUT(Number(type), Number(type) === program ? '' : selection);
  }

  /**
   * Each call also writes to the log, so call it once for each error and not on every drawing of a
   * page.
   */
  getInstallErrorMessage(code: number): string {
    const name = InstallationErrorCodes[code];
    console.error(`User experienced virtual cam installation error ${code} value ${name}`);
    return describeInstallationError(code);
  }

  /** Of the description of the camera extension that comes with the studio on macOS. */
  async getCurrentChecksum(): Promise<string> {
    const plugin = join(getStartRecord().paths.app, 'data/obs-plugins/tarvo-virtual-cam');
    // Rejects when the file can't be read.
    return createHash('md5')
      .update(await readFile(join(plugin, 'Info.plist')))
      .digest('hex');
  }

  /** The engine keeps it. An uninstallation takes away the selection alone. */
  private restoreChoice() {
    const stored = this.settingsService.views.values['Virtual Webcam'];
    const type = Number(stored.cameraOutputType);
    const selection = String(stored.OutputSelection);
    // A scene or source is restored only together with its selection; otherwise the program from
    // the initial state stays.
    if (type !== program && selection) this.SET_OUTPUT(type, selection);
  }

  private createMacCamera() {
    // Registered before the camera is created, so that signals sent during creation are already
    // passed on.
    this.signalsService.addCallback(info => this.signalInfoChanged.next(info));
    NodeObs.OBS_service_createVirtualCam();
    this.signalInfoChanged.subscribe(({ signal }) => {
      console.log(`virtual cam init signalInfo: ${signal}`);
      // A signal doesn't say what the status is now, so the engine is asked each time.
      this.setInstallStatus();
    });
  }

  private setRunning(running: boolean) {
    this.SET_RUNNING(running);
    this.runningChanged.next(running);
  }

  private showPluginError(message: string) {
    const hint = $t(
      'The camera needs the package v4l2loopback-dkms, and no other program may be using it.',
    );
    // The package belongs to Linux, so other systems get the message without the hint.
    this.showError(getOS() === OS.Linux ? `${message}\n\n${hint}` : message);
  }

  private showError(message: string) {
    const title = $t('Virtual Webcam');
    // Not awaited: the caller goes on while the box is open.
    void this.messageBoxesService.show({ type: 'error', title, message, windowId: 'child' });
  }

  @mutation()
  private SET_RUNNING(running: boolean) {
    this.state.running = running;
  }

  /**
   * Type and selection change in one mutation, because an id means nothing without the type it
   * belongs to.
   */
  @mutation()
  private SET_OUTPUT(type: number, selection: string) {
    this.state.outputType = type;
    this.state.outputSelection = selection;
  }

  @mutation()
  private SET_INSTALL_STATUS(status: EVirtualWebcamPluginInstallStatus) {
    this.state.installStatus = status;
  }
}
