/*
 * Builds the routes of the web site around one account. The dashboard offers to link or unlink
 * each provider, depending on what the account holds at that moment. Following such an offer
 * changes the account, sends an event and leads back to the dashboard, which then reads the new
 * state. Three other routes take a token from the query and redirect, or show the recent events;
 * the rest are plain pages.
 */
import { type Account, accountName, identities, type Provider, providers } from '../account';
import { page, plainPages } from '../pages';
import { demand, redirect } from '../replies';
import type { Routes } from '../server';
import type { EventSocket } from './events';

/** The maker's pages other than those of the login. Whoever visits them is our user. */
export function webSiteRoutes(account: Account, events: EventSocket): Routes {
  const { tokens } = account;

  function showDashboard() {
    const links = providers.map(provider => {
      const { site } = identities[provider];
      // Pairs of a label and its path, which become one object below. The label is the key, so the
      // names of the sites have to differ.
      return account.links[provider]
        ? [`Unlink ${site}`, `/dashboard/unlink/${provider}`]
        : [`Link ${site}`, `/dashboard/link/${provider}`];
    });
    return page('Your platforms', 'The studio hears of every change.', Object.fromEntries(links));
  }

  function changeLink(action: 'link' | 'unlink', name: string, type: string) {
    // The name comes from the path of the request, so it has to be tested before the casts below
    // treat it as a provider.
    demand(name in identities, 'an account that can be linked');
    // The action is the name of the account's method as well. It is called before the event goes
    // out, so that whoever reacts to the event comes after the change.
    account[action](name as Provider);
    events.send({ type, for: accountName(name as Provider) });
    return redirect('/dashboard');
  }

  return {
    'GET /dashboard': showDashboard,
    'GET /dashboard/link/:name': (_, name) => changeLink('link', name, 'account_merged'),
    'GET /dashboard/unlink/:name': (_, name) => changeLink('unlink', name, 'account_unlinked'),
    'GET /tarvo/dashboard': ({ query }) => {
      tokens.check(query.oauth_token, 'api');
      return redirect('/dashboard');
    },
    'GET /tarvo/magic/dashboard': ({ query }) => {
      tokens.spend(query.login_token, 'login');
      return redirect('/dashboard');
    },
    'GET /tarvo/magic/init-session': request => {
      tokens.spend(request.query.login_token, 'login');
      return redirect(request.parameter('r'));
    },
    'GET /dashboard/recent-events': ({ query }) => {
      tokens.check(query.token, 'widget');
      return page('Recent events');
    },
    ...plainPages({
      '/': 'Quillmarch',
      '/browser-source': 'Browser source',
      '/content-hub*': 'Articles',
      '/hc/*': 'Help centre',
      '/security/*': 'Security of your Quillmarch ID',
      '/tip/ann': 'Support Ann',
    }),
  };
}
