import { NodeObs, type OutputSignalInfo } from 'obs-api';
import { Service } from 'services/core';

type SignalCallback = (info: OutputSignalInfo) => void;

/** The engine has one callback for all its outputs. Whoever subscribed first hears a signal first. */
export class SignalsService extends Service {
  private signalCallbacks: SignalCallback[] = [];

  override init() {
    NodeObs.OBS_service_connectOutputSignals(info => this.handOut(info));
  }

  addCallback(callback: SignalCallback) {
    this.signalCallbacks.push(callback);
  }

  /** A callback that fails doesn't keep the next from running. */
  handOut(info: OutputSignalInfo) {
    for (const callback of this.signalCallbacks) {
      try {
        callback(info);
      } catch (error) {
        console.error(`A listener failed on "${info.signal}" of ${info.type}:`, error);
      }
    }
  }
}
