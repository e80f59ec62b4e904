import { Service } from 'services/core';

/** Leads a new user through the first steps. There are none yet. */
export class OnboardingService extends Service {
  /** Answers whether it has started. */
  startOnboardingIfRequired(): boolean {
    return false;
  }
}
