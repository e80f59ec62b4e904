/*
 * Plays a login in the browser that is protected by a challenge. A login page stores what was
 * asked for under the challenge, and its links lead to the answer. Allowing links the platform and
 * opens the exchange; the other answers only redirect. The studio then brings the verifier, whose
 * hash finds the stored login again, and gets the tokens once.
 */
import { createHash } from 'node:crypto';
import { type Account, accountName, identities, type Provider, providers } from '../account';
import { page, plainPages } from '../pages';
import { demand, Refusal, redirect } from '../replies';
import type { ReceivedRequest } from '../request';
import type { Routes } from '../server';

/** The links of a login page, each with the query in which it ends. */
const outcomes = {
  Allow: 'success=true',
  Deny: 'success=false&reason=unknown',
  'Use an account that someone else has linked':
    'success=false&reason=connected_with_another_account',
};

type LoginAnswer = keyof typeof outcomes;

/**
 * One login from its page to its exchange. An undefined `code` means that it was not allowed yet,
 * or that it was already used.
 */
interface Login {
  provider: Provider;
  /** Where the studio waits for the system's browser. A window of its own needs none. */
  port?: string;
  /** What Twitch is asked for. */
  scopes?: string[];
  /** What the exchange must bring, from the moment the user allowed it until it is used. */
  code?: string;
}

/**
 * The 32 bytes of SHA-256 become 43 characters without padding, the length that `begin` demands of
 * a challenge.
 */
export const challengeOf = (verifier: string) =>
  createHash('sha256').update(verifier).digest('base64url');

/** The pages on which one logs in or links an account, and the exchange that follows them. */
export class Logins {
  /** With it no page is shown: for a login window that the test doesn't click in. */
  answerAtOnce: LoginAnswer | null = null;
  /**
   * Called with the scopes when a login that named some is allowed. A test may put its own
   * function here.
   */
  grantScopes = (_scopes: string[]) => {};
  /**
   * By challenge. Beginning again with the same challenge replaces the login, and its code with
   * it.
   */
  private byChallenge = new Map<string, Login>();

  constructor(private account: Account) {}

  readonly routes: Routes = {
    'GET /tarvo/login': request => this.begin(request, 'Log in with', readProvider(request)),
    'GET /tarvo/signup': request => this.begin(request, 'Sign up with', readProvider(request)),
    'GET /tarvo/merge/:token/:account': (request, token, name) => {
      this.account.tokens.check(token, 'api');
      const provider = providers.find(provider => accountName(provider) === name);
      demand(provider, 'an account that can be linked');
      return this.begin(request, 'Link', provider);
    },
    'GET /tarvo/login/:challenge/:answer': (_, challenge, answer) =>
      this.finish(challenge, answer as LoginAnswer),
    'GET /api/v5/tarvo/auth/data': request => this.exchange(request),
    ...plainPages({
      '/tarvo/login/done': 'You can close this window',
      '/quillmarch-obs/login-success': 'Done. You can go back to the studio',
    }),
  };

  private begin({ query }: ReceivedRequest, action: string, provider: Provider) {
    const { code_challenge: challenge = '', port, code_flow, scope } = query;
    demand(/^[\w-]{43}$/.test(challenge), 'a code_challenge of SHA-256 in base64url');
    // Both or neither: a port without `code_flow=true` is refused, and so is a port that is zero
    // or no number.
    if (port || code_flow) demand(Number(port) && code_flow === 'true', 'port and code_flow=true');
    this.byChallenge.set(challenge, { provider, port, scopes: scope?.split(',') });
    // The login must be stored before this, as `finish` looks it up.
    if (this.answerAtOnce) return this.finish(challenge, this.answerAtOnce);

    const { site, username } = identities[provider];
    const links = Object.keys(outcomes).map(answer => [
      answer,
      `/tarvo/login/${challenge}/${encodeURIComponent(answer)}`,
    ]);
    const question = `May the studio use the account of ${username}?`;
    return page(`${action} ${site}`, question, Object.fromEntries(links));
  }

  /**
   * Ends a login page with a redirect that carries the outcome. The answer comes from the path and
   * was merely cast to its type, so it is checked here.
   */
  private finish(challenge: string, answer: LoginAnswer) {
    const login = this.byChallenge.get(challenge);
    demand(login && answer in outcomes, 'a link of a login page');
    const { account } = this;
    if (answer === 'Allow') {
      account.link(login.provider);
      if (login.scopes) this.grantScopes(login.scopes);
      // A token that is still valid is kept, so linking another platform doesn't change the one
      // the studio has.
      if (account.tokens.isExpired(account.apiToken))
        account.apiToken = account.tokens.issue('api');
      login.code = login.port ? account.tokens.issue('code') : '';
    }
    // With a port the browser goes to the studio that listens on this machine, with a query such
    // as `?success=true&code=...`. Without one it stays on a page of this server.
    const place = login.port ? `http://127.0.0.1:${login.port}/` : '/tarvo/login/done';
    return redirect(`${place}?${outcomes[answer]}${login.code ? `&code=${login.code}` : ''}`);
  }

  /**
   * Trades a verifier for the tokens. Whoever has seen only the challenge can't get them, as the
   * hash can't be turned back into the verifier.
   */
  private exchange(request: ReceivedRequest) {
    demand(!request.headers.authorization, 'no authorization');
    const verifier = request.parameter('code_verifier');
    demand(/^[0-9a-f]{128}$/.test(verifier), 'a verifier of 128 hexadecimal digits');
    const login = this.byChallenge.get(challengeOf(verifier));
    demand(login, 'the verifier of a challenge that a login page was given');
    // This also meets a second exchange, as the first one clears the code.
    if (login.code === undefined) throw new Refusal(403, 'The user has not allowed this login');
    demand((request.query.code ?? '') === login.code, 'the code of this login');
    // Cleared only after the code has matched, so a wrong code doesn't use up the login.
    login.code = undefined;

    const { id, username } = identities[login.provider];
    return {
      data: {
        platform: login.provider,
        token: this.account.widgetToken,
        oauth_token: this.account.apiToken,
        platform_id: id,
        platform_username: username,
        platform_token: this.account.links[login.provider]?.token,
      },
    };
  }
}

/**
 * Checks the query with which a login or signup page is opened, and finds its platform. The
 * platform stands there as the name of a parameter, not as a value, so none or two of them are
 * refused.
 */
function readProvider({ query }: ReceivedRequest): Provider {
  demand(Number(query._), 'the time as "_"');
  demand(query.skip_splash === 'true' && query.origin === 'tarvo', 'skip_splash and origin');
  demand(query.external && query.force_verify === '', 'external and force_verify');
  const named = providers.filter(provider => query[provider] === '');
  demand(named.length === 1, 'the name of one platform, or qmid');
  if (named[0] === 'twitch') {
    // Those of its older API, as "channel_read", are gone.
    const isKnown = (scope: string) => /^[a-z]+(:[a-z_]+)+$/.test(scope);
    // A scope needs a colon: `chat:read` passes, `channel_read` doesn't. A missing scope parameter
    // fails too.
    demand(query.scope?.split(',').every(isKnown), 'the scopes that Twitch is asked for');
  }
  return named[0];
}
