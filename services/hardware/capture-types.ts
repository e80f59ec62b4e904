import { getOS, OS } from 'services/utils/operating-system';

/** For each type of camera source, the setting that names its device. */
export const cameraDeviceSettings: Record<string, string | undefined> = {
  dshow_input: 'video_device_id',
  av_capture_input: 'device',
};

/** The types of this system's sources for devices. */
export function getCaptureTypes() {
  const [microphone, camera] =
    getOS() === OS.Mac
      ? ['coreaudio_input_capture', 'av_capture_input']
      : ['wasapi_input_capture', 'dshow_input'];
  return { microphone, camera, cameraSetting: cameraDeviceSettings[camera]! };
}
