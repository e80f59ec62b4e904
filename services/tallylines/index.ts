import { Service } from 'services/core';

/** The statistics of an account that text sources show. None are fetched yet. */
export class TallylinesService extends Service {
  /** True once the server has begun a new session. No server is asked yet, so it never is. */
  restartSession(): Promise<boolean> | undefined {
    return undefined;
  }
}
