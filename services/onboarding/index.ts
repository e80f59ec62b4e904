import { Subject } from 'rxjs';
import { Service } from 'services/core';

/** Each asks for one step alone. */
export interface OnboardingOptions {
  isLogin?: boolean;
  isOptimize?: boolean;
  isHardware?: boolean;
  isImport?: boolean;
}

/** Leads a new user through the first steps. There are none yet. */
export class OnboardingService extends Service {
  onboardingCompleted = new Subject<void>();

  /** Without steps, nothing happens. */
  start(_options: OnboardingOptions = {}) {}

  finish() {
    this.onboardingCompleted.next();
  }

  /** Names the program that the import step is to read from. Nothing keeps it yet. */
  setImport(_source: 'obs' | 'twitch') {}

  /** Answers whether it has started. */
  startOnboardingIfRequired(): boolean {
    return false;
  }
}
