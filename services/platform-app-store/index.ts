import { Subject } from 'rxjs';
import { Service } from 'services/core';

/** Tells the store's page of a payment that the user has allowed in the browser. */
export class PlatformAppStoreService extends Service {
  /** After `bindsWindowCallback`. */
  paypalAuthorized = new Subject<void>();

  private paypalAuthCallback = () => {};

  /** Worker only. */
  bindsPaypalSuccessCallback(callback: () => void) {
    this.paypalAuthCallback = callback;
  }

  /** For a window, which can't hand over a function. */
  bindsWindowCallback() {
    this.bindsPaypalSuccessCallback(() => this.paypalAuthorized.next());
  }

  paypalAuthSuccess() {
    this.paypalAuthCallback();
  }
}
