import { Service } from 'services/core';

/** The shop for platform apps. Its page doesn't exist yet, so nobody waits for a payment. */
export class PlatformAppStoreService extends Service {
  paypalAuthSuccess() {}
}
