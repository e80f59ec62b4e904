/*
 * Plays the part of X behind the studio maker's API, with the pages on which a user links X for
 * posts. The stream routes check what is particular to X, such as chat_option and premium, and
 * leave the broadcast itself to inherited methods. The link for posts is a flag of its own: the
 * allow page sets it, unlink clears it and status reports it, while no stream route reads it.
 */
import { identities } from '../account';
import { page, plainPages } from '../pages';
import { demand, Refusal, redirect } from '../replies';
import type { Routes } from '../server';
import { PlatformBehindMaker } from './behind-maker';

const { username } = identities.twitter;

export class Twitter extends PlatformBehindMaker {
  protected readonly platform = 'twitter';
  /** Going live needs it. */
  hasPremium = true;
  /** The older link, for posts; it has nothing to do with the one for streaming. */
  isLinkedForPosts = false;
  viewers = 67;

  readonly makerRoutes: Routes = {
    'POST /api/v5/tarvo/twitter/stream/start': request => {
      this.admit(request);
      const form = request.fields('multipart', 'title');
      // Form values are texts, so a pattern checks the range: "3" passes, while "0", "12" and a
      // field that is left out do not.
      demand(/^[1-5]$/.test(form.chat_option), 'a chat_option from 1 to 5');
      // A Refusal and not a demand, because a correct studio can meet this with an account that
      // has no premium.
      if (!this.hasPremium) throw new Refusal(403, 'You need X premium account to go live.');
      return this.startBroadcast(form);
    },
    'POST /api/v5/tarvo/twitter/stream/:id/end': (request, id) => this.endBroadcast(request, id),
    'GET /api/v5/tarvo/twitter/stream/:id/info': (request, id) => ({
      viewers: String(this.findBroadcast(request, id).hasEnded ? 0 : this.viewers),
    }),
    'GET /api/v5/tarvo/twitter/status': request => {
      this.account.authorize(request);
      const linked = this.isLinkedForPosts;
      return { linked, cs_url: `${request.origin}/ann`, screen_name: linked ? username : '' };
    },
    'GET /api/v5/tarvo/twitter/unlink': request => {
      this.account.authorize(request);
      this.isLinkedForPosts = false;
      return { success: true };
    },
    'GET /tarvo/twitter/link': request => {
      this.account.tokens.check(request.query.oauth_token, 'api');
      request.parameter('l');
      return page('Link X', `May the studio post as ${username}?`, {
        Allow: '/tarvo/twitter/link/allow',
        Deny: '/tarvo/login/done?twitter=true',
      });
    },
    'GET /tarvo/twitter/link/allow': () => {
      this.isLinkedForPosts = true;
      return redirect('/tarvo/login/done?twitter=true&success=true');
    },
  };

  readonly routes = plainPages({
    [`/${username}/chat`]: 'X chat',
    '/Live/status/:id': 'Going live on X',
  });
}
