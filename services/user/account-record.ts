import { mutation, PersistentStatefulService } from 'services/core';
import type { PlatformName } from 'services/platforms/platform-names';
import { hideInLog } from 'services/secrets/hide-in-log';
import { isSealed } from 'services/secrets/sealing';
import { listSecrets } from 'services/secrets/secret-fields';
import {
  type AuthFailure,
  EAuthProcessState,
  listAccounts,
  type PlatformAuth,
  type QMID,
  type UserAuth,
  type UserState,
} from './records';

/**
 * The account's record and its changes, which are for the user service and its helpers alone. Those
 * of a record or a platform that is gone do nothing.
 */
export abstract class AccountRecord extends PersistentStatefulService<UserState> {
  static override defaultState: UserState = {
    loginValidated: false,
    authProcessState: EAuthProcessState.Idle,
    isRelog: false,
  };

  static override secretFields = ['widgetToken', 'apiToken', 'token'];

  /** A stored record whose key was not found. It is kept for a later run, until a login replaces it. */
  private lockedAuth: UserAuth | undefined;

  override init() {
    super.init();
    this.MIGRATE_AUTH();
    this.VALIDATE_LOGIN(false);
    this.SET_AUTH_STATE(EAuthProcessState.Idle);
    if (listSecrets(this.state.auth, AccountRecord.secretFields).some(isSealed)) {
      this.lockedAuth = this.state.auth;
      this.LOGOUT();
    }
  }

  /** For the worker. */
  get isLocked() {
    return this.lockedAuth !== undefined;
  }

  protected override toStored() {
    const { authFailure: _, ...state } = this.state;
    return { auth: this.lockedAuth, ...state };
  }

  /** Takes the place of any record before it. */
  takeRecord(auth: UserAuth) {
    this.lockedAuth = undefined;
    // The watch of the state would come after those who hear of the login.
    hideInLog(...listSecrets(auth, AccountRecord.secretFields));
    this.LOGIN(auth);
  }

  @mutation()
  private LOGIN(auth: UserAuth) {
    const primary = auth.primaryPlatform && auth.platforms[auth.primaryPlatform];
    this.state.auth = primary ? { ...auth, platform: { ...primary } } : auth;
  }

  @mutation()
  protected LOGOUT() {
    const { auth, userId } = this.state;
    // Who has a QMID, and is still to choose a platform, has set up nothing here.
    if (auth?.primaryPlatform) this.state.expiredAccounts = listAccounts(auth, userId);
    delete this.state.auth;
    delete this.state.userId;
    this.state.loginValidated = false;
  }

  @mutation()
  UPDATE_PLATFORM(entry: PlatformAuth) {
    if (this.state.auth) this.state.auth.platforms[entry.type] = entry;
  }

  @mutation()
  UNLINK_PLATFORM(platform: PlatformName) {
    delete this.state.auth?.platforms[platform];
  }

  @mutation()
  SET_PRIMARY_PLATFORM(platform: PlatformName) {
    if (this.state.auth) this.state.auth.primaryPlatform = platform;
  }

  @mutation()
  SET_QMID(qmid: QMID) {
    if (this.state.auth) this.state.auth.qmid = qmid;
  }

  @mutation()
  UNLINK_QMID() {
    delete this.state.auth?.qmid;
  }

  @mutation()
  SET_WIDGET_TOKEN(token: string) {
    if (this.state.auth) this.state.auth.widgetToken = token;
  }

  @mutation()
  protected SET_PLATFORM_TOKEN(platform: PlatformName, token: string) {
    const entry = this.state.auth?.platforms[platform];
    if (entry) entry.token = token;
  }

  @mutation()
  protected SET_CHANNEL_ID(platform: PlatformName, channelId: string) {
    const entry = this.state.auth?.platforms[platform];
    if (entry) entry.channelId = channelId;
  }

  @mutation()
  protected SET_USERNAME(platform: PlatformName, username: string) {
    const entry = this.state.auth?.platforms[platform];
    if (entry) entry.username = username;
  }

  @mutation()
  SET_USER(userId: number, createdAt = '') {
    this.state.userId = userId;
    this.state.createdAt = Date.parse(createdAt) || undefined;
  }

  @mutation()
  VALIDATE_LOGIN(isValidated: boolean) {
    this.state.loginValidated = isValidated;
  }

  @mutation()
  SET_AUTH_STATE(state: EAuthProcessState) {
    this.state.authProcessState = state;
  }

  @mutation()
  SET_AUTH_FAILURE(failure: AuthFailure) {
    this.state.authFailure = failure;
  }

  @mutation()
  FORGET_EXPIRED_ACCOUNTS() {
    delete this.state.expiredAccounts;
  }

  @mutation()
  SET_IS_RELOG(isRelog: boolean) {
    this.state.isRelog = isRelog;
  }

  /** Older versions knew one platform. */
  @mutation()
  private MIGRATE_AUTH() {
    const { auth } = this.state;
    if (!auth || auth.platforms) return;
    auth.platforms = auth.platform ? { [auth.platform.type]: auth.platform } : {};
    auth.primaryPlatform = auth.platform?.type ?? null;
  }
}
