import type { OutputSignalInfo } from '../protocol';
import {
  outputCallback,
  type SourceReport,
  sourceCallback,
  type TransitionReport,
  transitionCallback,
  type VolmeterReport,
  volmeterCallback,
} from './callbacks';
import { displayCalls } from './displays';
import { figures, type PerformanceStatistics } from './figures';
import { hotkeyCalls } from './hotkeys';

const callbackCalls = {
  RegisterSourceCallback(callback: (reports: SourceReport[]) => void) {
    sourceCallback.register(callback);
  },
  RemoveSourceCallback() {
    sourceCallback.remove();
  },
  RegisterVolmeterCallback(callback: (reports: VolmeterReport[]) => void) {
    volmeterCallback.register(callback);
  },
  RemoveVolmeterCallback() {
    volmeterCallback.remove();
  },
  RegisterTransitionCallback(callback: (reports: TransitionReport[]) => void) {
    transitionCallback.register(callback);
  },
  RemoveTransitionCallback() {
    transitionCallback.remove();
  },
  /** One signal a call, not a list. */
  OBS_service_connectOutputSignals(callback: (signal: OutputSignalInfo) => void) {
    outputCallback.register(callback);
  },
  OBS_service_removeCallback() {
    outputCallback.remove();
  },
};

/** All calls that belong to no object. */
export const NodeObs = {
  ...callbackCalls,
  ...displayCalls,
  ...hotkeyCalls,

  OBS_API_getPerformanceStatistics(): PerformanceStatistics {
    return figures.statistics;
  },
};
