/*
 * Builds the routes through which a studio reads the account, its links to platforms and its
 * tokens. The handlers share the live account object and copy nothing beforehand, so a token
 * renewed by one call appears in the next user info. What a caller must show differs by route: the
 * renewals name their platform in the check, and the validation of a token reports on it without
 * calling that check.
 */
import { type Account, accountName, identities, type Platform, providers } from '../account';
import { Refusal } from '../replies';
import type { ReceivedRequest } from '../request';
import type { Routes } from '../server';

/** What the maker's API says of the account, and the tokens that it gives for it. */
export function accountRoutes(account: Account): Routes {
  const { tokens } = account;

  const authorized = (answer: (request: ReceivedRequest) => unknown) => {
    return (request: ReceivedRequest) => {
      account.authorize(request);
      return answer(request);
    };
  };

  // The account needs a link for this platform by the time the token is set, as the assignment
  // throws on undefined.
  const renew = (platform: Platform) => (request: ReceivedRequest) => {
    account.authorize(request, platform);
    const link = account.links[platform]!;
    link.token = tokens.issue(platform);
    return { access_token: link.token };
  };

  // Makes pairs that the user info spreads among its own fields. A provider without a link yields
  // an empty list, which `flatMap` drops: two links give two pairs.
  const describeLinks = () =>
    providers.flatMap(provider => {
      const link = account.links[provider];
      if (!link) return [];
      const description = {
        platform_id: identities[provider].id,
        platform_name: identities[provider].username,
        access_token: link.token,
        validation_error: link.validationError,
      };
      // `flatMap` takes off the outer list alone, so the pair stays whole for
      // `Object.fromEntries`.
      return [[accountName(provider), description]];
    });

  return {
    'GET /api/v5/restream/user/info': authorized(() => ({
      user_id: account.userId,
      created_at: account.createdAt,
      widget_token: account.widgetToken,
      force_login_required: account.mustLogInAgain || undefined,
      ...Object.fromEntries(describeLinks()),
    })),
    'GET /api/v5/tarvo/validate': request => {
      // A bad token is an answer here and no refusal: one of another kind, or an expired one,
      // gives `valid: false`.
      const token = request.token() ?? '';
      return { valid: tokens.isOfKind(token, 'api') && !tokens.isExpired(token) };
    },
    'POST /api/v5/tarvo/clear-force-login-status': authorized(() => {
      account.mustLogInAgain = false;
      return { success: true };
    }),
    'GET /api/v5/tarvo/available-features': authorized(() => ({ features: account.features })),
    'GET /api/v5/tarvo/donation/settings': authorized(({ origin }) => ({
      settings: { autopublish: true },
      donation_url: `${origin}/tip/ann`,
    })),
    'GET /api/v5/tarvo/socket-token': authorized(() => ({ socket_token: tokens.issue('socket') })),
    'GET /api/v5/tarvo/login/token': request => {
      // A studio also asks for users who aren't logged in.
      if (!request.token()) throw new Refusal(401, 'Nobody is logged in');
      // Having a token isn't enough: it must still pass the account's check before a login token
      // is issued.
      account.authorize(request);
      return { login_token: tokens.issue('login') };
    },
    'GET /api/v5/tarvo/twitch/refresh': renew('twitch'),
    'GET /api/v5/tarvo/youtube/token': renew('youtube'),
    'GET /api/v5/tarvo/trovo/refresh': renew('trovo'),
    'GET /api/v5/tarvo/tiktok/refresh': renew('tiktok'),
    'GET /api/v5/tarvo/kick/refresh': renew('kick'),
    'GET /api/v5/tarvo/twitter/refresh': renew('twitter'),
  };
}
