import { Service } from 'services/core';

/** No TikTok account can be linked yet. */
export class TikTokService extends Service {
  /** Whether the linked account may go live, such as "approved". */
  get scope(): string | undefined {
    return undefined;
  }

  setLiveScope(_scope: string) {}
}
