import type { CameraDevice, Change } from '../protocol';
import { journal, type Recorded } from './journal';
import { findLoopbackDevice, loadLoopback, unloadLoopback } from './loopback-device';
import { virtualWebcam } from './settings/general';
import { horizontalContext } from './video-context';

const programOutput = 3;
const installStatus = { notPresent: 0, installed: 2 };
const uninstallResult = { done: 0, cancelled: 11, failed: 999 };

class VirtualCamera implements Recorded {
  private device: CameraDevice | null = null;

  get isRunning() {
    return this.device !== null;
  }

  /** Null stops it. */
  runOn(device: CameraDevice | null) {
    this.device = device;
    journal.touch(this);
  }

  toChange(): Change {
    const { device } = this;
    const showsProgram = virtualWebcam.number('cameraOutputType') === programOutput;
    const source = showsProgram ? null : virtualWebcam.text('OutputSelection');
    const context = horizontalContext().contextId;
    return { op: 'put-camera', state: device && { device, context, source } };
  }
}

export const virtualCamera = new VirtualCamera();
journal.add(virtualCamera);

export const virtualCameraCalls = {
  /** 2 is installed, 1 outdated. */
  OBS_service_isVirtualCamPluginInstalled(): number {
    return findLoopbackDevice() ? installStatus.installed : installStatus.notPresent;
  },

  /** Waits for the user's password. Rejects when it fails, but not when the user declines. */
  async OBS_service_installVirtualCamPlugin(): Promise<void> {
    if ((await loadLoopback()) && !findLoopbackDevice()) {
      throw new Error('The module v4l2loopback has made no device');
    }
  },

  /** Waits for the user's password. Above 0 is the code of an error. */
  OBS_service_uninstallVirtualCamPlugin(): Promise<number> {
    return unloadLoopback().then(
      isDone => (isDone ? uninstallResult.done : uninstallResult.cancelled),
      error => {
        console.error(`The virtual camera could not be removed: ${error.message}`);
        return uninstallResult.failed;
      },
    );
  },

  /** Only macOS makes its device apart from the installation. */
  OBS_service_createVirtualCam() {},

  /** What goes wrong later comes as a `stop` with a code. */
  OBS_service_startVirtualCam() {
    const device = findLoopbackDevice();
    if (!device) throw new Error('There is no device for the virtual camera');
    if (!journal.connected) throw new Error('The media engine is not running');
    virtualCamera.runOn(device);
  },

  OBS_service_stopVirtualCam() {
    virtualCamera.runOn(null);
  },

  /** Type 1 is a scene, 2 a source, 3 the program. */
  OBS_service_updateVirtualCam(type: number | string, name: string) {
    const parameters = [
      { name: 'cameraOutputType', currentValue: type },
      { name: 'OutputSelection', currentValue: name ?? '' },
    ];
    virtualWebcam.save([{ parameters }]);
    journal.touch(virtualCamera);
  },
};
