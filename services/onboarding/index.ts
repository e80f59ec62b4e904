import { Subject } from 'rxjs';
import { Service } from 'services/core';

/** Leads a new user through the first steps. There are none yet. */
export class OnboardingService extends Service {
  onboardingCompleted = new Subject<void>();

  /** Answers whether it has started. */
  startOnboardingIfRequired(): boolean {
    return false;
  }
}
