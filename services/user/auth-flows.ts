import { Inject } from 'services/core';
import type { UrlService } from 'services/hosts';
import { $t } from 'services/i18n';
import type { MessageBoxesService } from 'services/message-boxes';
import { EPlatformCallResult, getPlatformService, type PlatformName } from 'services/platforms';
import type { SceneCollectionsService } from 'services/scene-collections';
import type { WindowsService } from 'services/windows';
import { getDefined } from 'util/defined';
import { describeFailure } from 'util/requests';
import type { UserService } from '.';
import { AuthModule } from './auth-module';
import {
  type AuthFailure,
  type AuthMode,
  type AuthResult,
  EAuthProcessState,
  givenUp,
} from './records';

const { Idle, Loading, InProgress } = EAuthProcessState;

const notLoggedIn = 'Account merging can only be performed while logged in';

/** The ways into an account, and those that add to it. */
export class AuthFlows {
  @Inject() private messageBoxesService!: MessageBoxesService;
  @Inject() private sceneCollectionsService!: SceneCollectionsService;
  @Inject() private urlService!: UrlService;
  @Inject('UserService') private user!: UserService;
  @Inject() private windowsService!: WindowsService;

  private readonly authModule = new AuthModule();

  giveUp() {
    this.authModule.giveUp();
  }

  async startAuth(
    platform: PlatformName,
    mode: AuthMode,
    merge: boolean,
    scope: boolean,
  ): Promise<AuthResult> {
    const { user } = this;
    if (merge && !user.isLoggedIn && !user.views.isPartialQMAuth) throw new Error(notLoggedIn);
    if (platform === 'instagram') {
      // It has no login: its user types server and key for each stream.
      if (!user.state.auth) throw new Error(notLoggedIn);
      user.UPDATE_PLATFORM({ type: platform, username: 'linked', token: '', id: platform });
      return EPlatformCallResult.Success;
    }

    const service = getDefined(getPlatformService(platform));
    return this.showingProgress(async () => {
      const auth = await this.authModule.startPkceAuth(
        merge ? service.mergeUrl : service.authUrl,
        () => user.SET_AUTH_STATE(mode === 'internal' ? InProgress : Idle),
        () => user.SET_AUTH_STATE(Idle),
        merge,
        mode === 'external',
        service.authWindowOptions,
      );
      if (auth === givenUp) return givenUp;
      user.SET_AUTH_STATE(Loading);
      user.SET_IS_RELOG(false);
      if (!auth) return this.fail();
      const entry = auth.primaryPlatform && auth.platforms[auth.primaryPlatform];
      if (!entry) return this.fail('no-connection');
      if (!merge && !scope) return user.login(service, auth);
      user.UPDATE_PLATFORM(entry);
      return EPlatformCallResult.Success;
    });
  }

  startQMAuth(signup: boolean, merge: boolean): Promise<AuthResult> {
    const { user } = this;
    const page = this.urlService.getLoginPage('qmid', {
      page: signup ? 'signup' : 'login',
      more: merge ? '&intent=merge' : '',
    });
    return this.showingProgress(async () => {
      const auth = await this.authModule.startPkceAuth(page, () => user.SET_AUTH_STATE(Idle));
      if (auth === givenUp) return givenUp;
      if (!auth) return this.fail();
      user.dropRecord();
      user.takeRecord(auth);
      const isCurrent = user.watchAccount();
      await user.updateLinkedPlatforms();
      return isCurrent() ? EPlatformCallResult.Success : givenUp;
    });
  }

  async finishQMAuth(platform?: PlatformName): Promise<AuthResult> {
    const { user } = this;
    if (!user.views.isPartialQMAuth) {
      console.error('Called finishQMAuth but QM Auth is not in progress');
      return undefined;
    }
    if (!platform || !user.views.linkedPlatforms.includes(platform)) {
      if (platform) console.error('Tried to finish QM Auth with platform that does not exist!');
      user.dropRecord();
      return undefined;
    }
    // A link that was made on the web site still waits, and would keep the state at "loading".
    this.giveUp();
    user.SET_PRIMARY_PLATFORM(platform);
    return this.showingProgress(() => user.login(getPlatformService(platform)));
  }

  async startQMMerge(): Promise<AuthResult> {
    const { user } = this;
    if (!user.isLoggedIn) throw new Error(notLoggedIn);
    const page = this.urlService.getMergePage('quillmarch', user.apiToken);
    const isCurrent = user.watchAccount();
    try {
      await this.sceneCollectionsService.save();
      await this.sceneCollectionsService.syncBriefly();
      if (!isCurrent()) return givenUp;
      return await this.showingProgress(async () => {
        const onShow = () => user.SET_AUTH_STATE(Idle);
        const auth = await this.authModule.startPkceAuth(page, onShow, undefined, true);
        if (auth === givenUp) return givenUp;
        user.SET_IS_RELOG(false);
        if (!auth?.qmid) {
          console.error('Merge Account Error: The login gave no Quillmarch ID');
          return this.fail(auth && 'no-connection');
        }
        user.SET_QMID(auth.qmid);
        return EPlatformCallResult.Success;
      });
    } catch (failure) {
      console.error(`Merge Account Error: ${describeFailure(failure)}`);
      return this.fail('no-connection');
    }
  }

  async startChatAuth(platform: PlatformName) {
    const result = await this.startAuth(platform, 'external', false, true).catch(failure => {
      console.error(`No chat permissions: ${describeFailure(failure)}`);
      return EPlatformCallResult.Error;
    });
    if (result === givenUp) return;
    this.windowsService.setWindowOnTop('main');
    if (result !== EPlatformCallResult.Error) return this.user.scopeAdded.next();
    await this.messageBoxesService.show({
      type: 'error',
      message: $t('Error granting chat permissions.'),
    });
  }

  private fail(failure: AuthFailure = this.authModule.failure) {
    this.user.SET_AUTH_FAILURE(failure);
    return EPlatformCallResult.Error;
  }

  private async showingProgress(flow: () => Promise<AuthResult>) {
    this.user.SET_AUTH_STATE(Loading);
    try {
      return await flow();
    } finally {
      // A login that has taken its place tells of its own progress.
      if (!this.authModule.isRunning) this.user.SET_AUTH_STATE(Idle);
    }
  }
}
