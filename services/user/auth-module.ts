import { createHash, randomBytes } from 'node:crypto';
import { Inject } from 'services/core';
import type { UrlService } from 'services/hosts';
import { $t } from 'services/i18n';
import type { MessageBoxesService } from 'services/message-boxes';
import type { WindowsService } from 'services/windows';
import { openExternal } from 'shell/client/external';
import {
  describeFailure,
  type FailedRequest,
  jfetch,
  sendRequest,
  warnOfFailure,
} from 'util/requests';
import { v4 as uuid } from 'uuid';
import { toUserAuth } from './answers';
import { type LoginOutcome, startCallbackServer } from './callback-server';
import { type LoginWindowOptions, runLoginWindow } from './login-window';
import { type AuthFailure, givenUp, type UserAuth } from './records';

/** A login that has taken this long has been forgotten. */
const longestLogin = 10 * 60_000;
const hostLimit = 5000;

/** The "S256" method of RFC 7636. */
export const challengeOf = (verifier: string) =>
  createHash('sha256').update(verifier).digest('base64url');

/** Gets an account's record through the maker's pages, one login at a time. */
export class AuthModule {
  @Inject() private messageBoxesService!: MessageBoxesService;
  @Inject() private urlService!: UrlService;
  @Inject() private windowsService!: WindowsService;

  /** Why the last login gave nothing. */
  failure: AuthFailure = 'no-connection';

  private running: AbortController | undefined;

  get isRunning() {
    return this.running !== undefined;
  }

  /**
   * Gives nothing when the login has failed.
   * @param merge The address has no query yet.
   * @param external In the user's browser; otherwise in a window of the studio.
   */
  async startPkceAuth(
    authUrl: string,
    onWindowShow: () => void,
    onWindowClose = () => {},
    merge = false,
    external = true,
    windowOptions: LoginWindowOptions['size'] = {},
  ): Promise<UserAuth | typeof givenUp | undefined> {
    this.giveUp();
    const login = new AbortController();
    const { signal } = login;
    this.running = login;
    const timer = setTimeout(() => login.abort(), longestLogin).unref();

    const verifier = randomBytes(64).toString('hex');
    const challenge = `code_challenge=${challengeOf(verifier)}`;
    const page = authUrl + (merge ? '?' : '&');
    // Nothing would ever clear the cookies of a link's window, so they stay in memory.
    const partition = merge ? uuid() : `persist:${uuid()}`;
    let outcome: LoginOutcome | undefined;
    try {
      if (!(await this.isServiceThere(authUrl, signal))) return givenUp;
      const options = { partition, size: windowOptions, onShow: onWindowShow, signal };
      outcome = external
        ? await this.externalLogin(page, challenge, onWindowShow, signal)
        : await runLoginWindow({ address: page + challenge, ...options });
      if (!outcome) {
        onWindowClose();
        return givenUp;
      }
      const answer = await this.exchange(verifier, outcome, signal);
      signal.throwIfAborted();
      return toUserAuth(answer, partition);
    } catch (failure) {
      if (signal.aborted) return givenUp;
      console.error(`Authentication Error: ${describeFailure(failure)}`);
      this.failure = isRefusal(failure, outcome) ? 'refused' : 'no-connection';
      return undefined;
    } finally {
      clearTimeout(timer);
      if (this.running === login) this.running = undefined;
    }
  }

  /** Ends the login that waits, if there is one. */
  giveUp() {
    this.running?.abort();
    this.running = undefined;
  }

  /** Tells the user when it isn't. Any answer will do. */
  private async isServiceThere(address: string, signal: AbortSignal) {
    try {
      const request = { method: 'HEAD', redirect: 'manual', signal } as const;
      await sendRequest(new URL('/', address), request, hostLimit);
      return true;
    } catch (failure) {
      signal.throwIfAborted();
      warnOfFailure("The login page can't be reached", failure);
      void this.messageBoxesService.show({
        type: 'warning',
        windowId: this.windowsService.isFocused('child') ? 'child' : 'main',
        message: $t(
          "The Quillmarch online service can't be reached. Without an account you can still record, and stream to any server with its address and stream key.",
        ),
      });
      return false;
    }
  }

  private async externalLogin(
    page: string,
    challenge: string,
    onShow: () => void,
    signal: AbortSignal,
  ) {
    const first = (port: number) => `${page}port=${port}&${challenge}&code_flow=true`;
    const next = ({ hasFailed }: LoginOutcome) =>
      hasFailed
        ? this.urlService.platformSettingsPage
        : this.urlService.getQuillmarchPage('/quillmarch-obs/login-success');
    const server = await startCallbackServer({ first, next }, signal);
    openExternal(server.address);
    onShow();
    const outcome = await server.outcome;
    this.windowsService.setWindowOnTop('main');
    return outcome;
  }

  /** Also after a failure: the last word is the service's. */
  private exchange(verifier: string, { code = '' }: LoginOutcome, signal: AbortSignal) {
    const query = new URLSearchParams({ code_verifier: verifier, code });
    return jfetch(this.urlService.getQuillmarchApi(`auth/data?${query}`), { signal });
  }
}

function isRefusal(failure: unknown, outcome?: LoginOutcome) {
  const { status = 0 } = (failure ?? {}) as Partial<FailedRequest>;
  return outcome?.reason === 'connected_with_another_account' || (status >= 400 && status < 500);
}
