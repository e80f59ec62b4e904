import { Service } from 'services/core';

/** The relay that sends one stream on to several destinations. It can't be used yet. */
export class RestreamService extends Service {
  /** The user's, once they are loaded. */
  settings?: { enabled: boolean };
}
