import type { Service } from 'services/core';
import type { DualOutputService } from 'services/dual-output';
import type { RecordingModeService } from 'services/recording-mode';
import { ERecordingState, EStreamingState, type StreamingService } from 'services/streaming';
import type { TransitionsService } from 'services/transitions';

export type GetService = <T extends Service>(name: string) => T;

const streaming = (getService: GetService) => getService<StreamingService>('StreamingService');

/** In which users work. None may change what a user's act means: tests of such rules run in each. */
export const modes = {
  'one canvas'() {},
  'dual output': (getService: GetService) =>
    getService<DualOutputService>('DualOutputService').setDualOutputMode(true, true),
  async 'dual output that was tried once'(getService: GetService) {
    const dualOutput = getService<DualOutputService>('DualOutputService');
    await dualOutput.setDualOutputMode(true, true);
    await dualOutput.setDualOutputMode(false, true);
  },
  'selective recording': (getService: GetService) =>
    streaming(getService).setSelectiveRecording(true),
  'recording mode': (getService: GetService) =>
    getService<RecordingModeService>('RecordingModeService').setRecordingMode(true),
  'studio mode': (getService: GetService) =>
    getService<TransitionsService>('TransitionsService').enableStudioMode(),
  'a recording': (getService: GetService) =>
    streaming(getService).SET_RECORDING_STATUS(ERecordingState.Recording, ''),
  'a live stream': (getService: GetService) =>
    streaming(getService).SET_STREAMING_STATUS(EStreamingState.Live),
};

export type Mode = keyof typeof modes;

/** One after the other, so that they hold together. */
export async function enterModes(getService: GetService, names = Object.keys(modes) as Mode[]) {
  for (const name of names) await modes[name](getService);
}
