import { Service } from 'services/core';

/** No account of X can be linked yet, and there is no link to share in a post. */
export class TwitterService extends Service {
  get views() {
    return { url: '' };
  }
}
