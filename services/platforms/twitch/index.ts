/*
 * Connects the studio to a Twitch channel: reads it after login, sets the stream target and sends
 * title, category, tags and labels back. Requests go out in two ways: request lets the raw failure
 * through, while requestTwitch turns it into a stream error whose type and details other methods
 * rely on. The tags service, the label service and the state each hold part of the settings, and
 * putChannelInfo brings them into line with Twitch. The branded content flag lives outside the
 * state, as a record of what Twitch last knew.
 */
import { InheritMutations, InitAfter, Inject, mutation } from 'services/core';
import type { CustomizationService } from 'services/customization';
import { getAddress, getClientId } from 'services/hosts/addresses';
import { $t } from 'services/i18n';
import { ENotificationType } from 'services/notifications/records';
import type { SettingsService } from 'services/settings';
import type { GoLiveSettingsRecord } from 'services/settings/streaming/records';
import { StreamError, type StreamErrorType } from 'services/streaming/stream-error';
import { Utils } from 'services/utils';
import type { GetStreamKeyResponse } from 'ts-twitch-api';
import { describeFailure, warnOfFailure } from 'util/requests';
import { readFailure, required, toCount } from '../answers';
import { BasePlatformService, basePlatformState } from '../base-platform';
import {
  EPlatformCallResult,
  type Game,
  type PlatformCapability,
  type PlatformRequest,
  type PlatformRequestInfo,
  type PlatformServiceInterface,
  type PlatformSettings,
  type PlatformState,
} from '../platform-interface';
import type { TwitchContentClassificationService } from './content-classification';
import { type ChannelPatch, getHelixBase, type HelixError, helix } from './helix';
import { isTag } from './tag-rules';
import type { TwitchTagsService } from './tags';

export { TwitchContentClassificationService } from './content-classification';
export { TwitchTagsService } from './tags';

export interface TwitchSettings extends PlatformSettings {
  /** The category's name. */
  game?: string;
  tags?: string[];
  /** Their ids. */
  contentClassificationLabels?: string[];
  isBrandedContent?: boolean;
  isEnhancedBroadcasting?: boolean;
}

interface TwitchState extends PlatformState<TwitchSettings> {
  hasUpdateTagsPermission: boolean;
  hasPollsPermission: boolean;
  hasChatWritePermission: boolean;
  /** In Twitch's words: what the user must do before the last check gives a stream key. */
  keyRefusal: string;
}

const scopes = {
  tags: 'channel:manage:broadcast',
  polls: 'channel:manage:polls',
  chat: 'user:write:chat',
};

const loginScopes = [
  'channel:read:stream_key',
  'user:edit:broadcast',
  scopes.tags,
  scopes.chat,
  // Apps hear the chat with it.
  'chat:read',
];

/**
 * Twitch's search isn't asked for this one: searchGames, fetchGame and findGameId each handle it
 * themselves.
 */
const unlistedGame: Game = { id: '0', name: 'Unlisted', image: '' };

/**
 * The first pattern that fits the message decides the type; requestTwitch has a general type for
 * the rest.
 */
const errorTypesByMessage: [RegExp, StreamErrorType][] = [
  // "Missing scope: …" today, "missing required oauth scope" before.
  [/^missing .*scope\b/i, 'TWITCH_MISSED_OAUTH_SCOPE'],
  [/^Status contains banned words\.$/, 'TWITCH_BANNED_WORDS'],
];

const readKey = ({ data }: GetStreamKeyResponse) => required(data?.[0]?.stream_key, 'stream key');

/** In lower case; nothing for a failure of another kind. */
function findRefusedTags(failure: unknown) {
  if (!(failure instanceof StreamError)) return undefined;
  // Details that end in "moderation check: [Foo, Bar]" give "foo" and "bar". The list must stand
  // at the very end, which holds because requestTwitch puts Twitch's message last.
  const refusal = /One or more tags were not applied.*moderation check: \[(.+)\]$/s;
  return refusal.exec(failure.details)?.[1].toLowerCase().split(', ');
}

@InheritMutations()
@InitAfter('UserService')
export class TwitchService
  extends BasePlatformService<TwitchState>
  implements PlatformServiceInterface
{
  static override initialState: TwitchState = {
    ...basePlatformState,
    hasUpdateTagsPermission: false,
    hasPollsPermission: false,
    hasChatWritePermission: false,
    keyRefusal: '',
    settings: {
      title: '',
      game: '',
      tags: [],
      contentClassificationLabels: [],
      isBrandedContent: false,
      isEnhancedBroadcasting: false,
    },
  };

  @Inject() private customizationService!: CustomizationService;
  @Inject() private settingsService!: SettingsService;
  @Inject() private twitchContentClassificationService!: TwitchContentClassificationService;
  @Inject() private twitchTagsService!: TwitchTagsService;

  readonly platform = 'twitch';
  readonly displayName = 'Twitch';
  readonly capabilities = new Set<PlatformCapability>([
    'title',
    'chat',
    'scope-validation',
    'tags',
    'game',
    'user-info',
    'tallylines',
    'themes',
    'viewerCount',
  ]);
  readonly authWindowOptions = { width: 600, height: 800 };
  readonly gameImageSize = { width: 30, height: 40 };
  readonly liveDockEnabled = true;
  protected override readonly hasLastingKey = true;

  /** As Twitch last gave or took it. */
  private isBrandedContent?: boolean;

  /**
   * Nobody waits for these requests, so their failure must be caught here. The tags scope isn't in
   * the list because prepopulateInfo checks it.
   */
  override init() {
    super.init();
    this.userService.userLogin.subscribe(() => {
      // The event also comes for logins with other platforms, whose users have no channel to read
      // here.
      if (this.userService.platformType !== 'twitch') return;
      Promise.all([
        this.prepopulateInfo(),
        this.validatePollsScope(),
        this.validateChatWriteScope(),
      ]).catch(failure => warnOfFailure('The channel on Twitch could not be read', failure));
    });
  }

  get apiBase() {
    return getAddress('twitchApi');
  }

  get clientId() {
    return getClientId(Utils.shouldUseBeta() ? 'betaTwitchClientId' : 'twitchClientId');
  }

  override get authUrl() {
    return this.urlService.getLoginPage('twitch', { scope: loginScopes.join(',') });
  }

  get twitchId() {
    return this.account?.id ?? '';
  }

  get tags() {
    return this.state.settings.tags ?? [];
  }

  get chatUrl() {
    const look = this.customizationService.isDarkTheme ? 'darkpopout' : 'popout';
    return getAddress('twitchWeb', `/popout/${this.username}/chat?${look}`);
  }

  get streamPageUrl() {
    return getAddress('twitchWeb', `/${this.username}`);
  }

  /**
   * Uses the bare request, since the status is needed to tell a 403 from other failures. The key
   * itself is thrown away: only whether Twitch gives one matters.
   */
  override async validatePlatform() {
    try {
      readKey(await this.request(this.keyRequest));
      return EPlatformCallResult.Success;
    } catch (failure) {
      const { status, result } = readFailure<HelixError>(failure);
      if (status === 403) {
        this.SET_KEY_REFUSAL(result?.message ?? '');
        return EPlatformCallResult.TwitchTwoFactor;
      }
      console.warn('Error fetching Twitch stream key', describeFailure(failure));
      return EPlatformCallResult.Error;
    }
  }

  /**
   * The requests run side by side, but the labels must be stored before the channel's own are
   * filtered by them, so storing them is part of what is awaited. If one request fails, the
   * platform isn't marked as prepopulated.
   */
  async prepopulateInfo() {
    const isCurrent = this.watchSettings();
    const [channels] = await Promise.all([
      this.requestTwitch(helix.getChannel({ broadcaster_id: [this.twitchId] })),
      this.requestTwitch(helix.getLabels({})).then(labels =>
        this.twitchContentClassificationService.setLabels(labels),
      ),
      // The form asks for a new login without it.
      this.validateTagsScope(),
    ]);
    const channel = required(channels.data?.[0], 'channel');
    this.SET_PREPOPULATED(true);
    // Settings that changed during the requests are kept; the channel still counts as read.
    if (!isCurrent()) return;
    this.isBrandedContent = channel.is_branded_content;
    // Tags kept by the tags service win over the channel's. They are copied, so the settings don't
    // share the service's array.
    const { hasTags, tags } = this.twitchTagsService.views;
    this.SET_STREAM_SETTINGS({
      // The next update replaces those of the channel.
      tags: hasTags ? [...tags] : (channel.tags ?? []),
      title: channel.title,
      game: channel.game_name,
      isBrandedContent: channel.is_branded_content,
      isEnhancedBroadcasting: this.settingsService.isEnhancedBroadcasting(),
      // The channel also has the one that Twitch sets, which is nobody's choice.
      contentClassificationLabels: channel.content_classification_labels?.filter(id =>
        Object.hasOwn(this.twitchContentClassificationService.labels, id),
      ),
    });
  }

  /** Without settings the channel stays as it is. */
  async beforeGoLive(goLiveSettings?: GoLiveSettingsRecord) {
    // The key is renewed only in protected mode and while changing it does no harm. Otherwise the
    // stream target stays as it is, but the channel is updated all the same.
    const { streamSettingsService } = this;
    if (
      streamSettingsService.protectedModeEnabled &&
      streamSettingsService.isSafeToModifyStreamKey()
    ) {
      const target = { platform: 'twitch', streamType: 'rtmp_common', server: 'auto' } as const;
      // While Twitch's API is down, the key that the engine has kept from the last run still works.
      const { platform, streamType, key: keptKey } = streamSettingsService.settings;
      // This must come before the fetch, because a failed fetch throws past setStreamTarget. The
      // kept key counts only if it belongs to the same platform and stream type, and it never
      // displaces a target that is already set.
      if (platform === target.platform && streamType === target.streamType && keptKey) {
        this.streamTarget ??= { ...target, key: keptKey };
      }
      const key = await this.fetchStreamKey();
      this.SET_STREAM_KEY(key);
      this.setStreamTarget({ ...target, key });
    }
    if (goLiveSettings?.platforms.twitch) {
      await this.putChannelInfo(this.getOwnSettings(goLiveSettings));
    }
    this.setPlatformContext('twitch');
  }

  /** Tags that Twitch refuses are left out, and the user is told. */
  async putChannelInfo({
    title,
    game,
    tags: wantedTags = [],
    contentClassificationLabels = [],
    isBrandedContent = false,
  }: TwitchSettings) {
    // Comes first, so that a category that can't be found stops the update before any tags or
    // settings change.
    const gameId = await this.findGameId(game);
    // The form names the others, but not while it hides the tags.
    const tags = wantedTags.filter(isTag);
    if (tags.length < wantedTags.length) {
      const others = wantedTags.filter(tag => !isTag(tag)).join(', ');
      this.warnOfTags(
        $t('Twitch takes no tags with special characters or more than 25 letters: %{tags}', {
          tags: others,
        }),
      );
    }
    // Stored before the update, so these tags stay even if it fails for a reason other than
    // moderation.
    this.twitchTagsService.setTags(tags);
    // Asks Twitch again instead of trusting the state. Without the permission the patch has no
    // tags, and the rest is still updated.
    const mayUpdateTags = await this.hasScope(scopes.tags);
    // Twitch may offer more labels than its description lists.
    const labels = this.twitchContentClassificationService.options.map(({ value }) => ({
      id: value,
      is_enabled: contentClassificationLabels.includes(value),
    })) as ChannelPatch['content_classification_labels'];

    // Runs once, or a second time with fewer tags. State and flag change only after Twitch has
    // accepted the patch, so a refused first attempt leaves the flag as it was and the second
    // sends the same change again.
    const update = async (tags: string[]) => {
      const patch: ChannelPatch = {
        tags: mayUpdateTags ? tags : undefined,
        title,
        game_id: gameId,
        // Twitch refuses the whole update when this comes too often.
        is_branded_content:
          isBrandedContent === this.isBrandedContent ? undefined : isBrandedContent,
        content_classification_labels: labels,
      };
      await this.requestTwitch(helix.modifyChannel({ broadcaster_id: this.twitchId }, patch));
      // Later updates compare with this: after an accepted true, another true is left out and a
      // false is sent. While it is undefined, either value is sent.
      this.isBrandedContent = isBrandedContent;
      this.UPDATE_STREAM_SETTINGS({
        title,
        game,
        tags,
        contentClassificationLabels,
        isBrandedContent,
      });
    };

    try {
      await update(tags);
    } catch (failure) {
      // Only a refusal of tags is worth a second attempt; other failures go on to the caller.
      const refused = findRefusedTags(failure);
      if (!refused) throw failure;
      // The refused tags come in lower case, so "FooBar" must be lowered too to match "foobar".
      const remaining = tags.filter(tag => !refused.includes(tag.toLowerCase()));
      // A failure of this second attempt isn't caught: the caller gets it, and neither the stored
      // tags nor the warning follow.
      await update(remaining);
      this.twitchTagsService.setTags(remaining);
      this.warnOfTags(
        $t(
          'While updating your Twitch channel info, some tags were removed due to moderation rules: %{tags}',
          { tags: refused.join(', ') },
        ),
      );
    }
  }

  private warnOfTags(message: string) {
    this.notificationsService.push({ type: ENotificationType.WARNING, playSound: false, message });
  }

  /**
   * No name gives an empty id, and "Unlisted" gives "0" without a request. Other names are looked
   * up by exact name, not searched.
   */
  private async findGameId(name?: string) {
    if (!name) return '';
    if (name === unlistedGame.name) return unlistedGame.id;
    const { data } = await this.requestTwitch(helix.getGames({ name: [name] }));
    return required(data?.[0]?.id, `category "${name}"`);
  }

  async fetchStreamKey() {
    return readKey(await this.requestTwitch(this.keyRequest));
  }

  /**
   * Built anew at each use, so it carries the id of the account that is logged in at that moment.
   */
  private get keyRequest() {
    return helix.getStreamKey({ broadcaster_id: this.twitchId });
  }

  /**
   * An unknown user gives an empty object rather than an error.
   */
  override async fetchUserInfo() {
    const { data } = await this.request(helix.getUsers({ id: [this.twitchId] }));
    return data?.[0] ? { username: data[0].login } : {};
  }

  override async fetchViewerCount() {
    const { data } = await this.request(helix.getStreams({ user_id: [this.twitchId] }));
    // A channel that isn't live has no entry in the list.
    return toCount(data[0]?.viewer_count);
  }

  async fetchFollowers() {
    const query = { broadcaster_id: this.twitchId };
    return toCount((await this.requestTwitch(helix.getFollowers(query))).total);
  }

  async searchGames(text: string): Promise<Game[]> {
    const { data } = await this.request(helix.searchCategories({ query: text }));
    const games = (data ?? []).map(({ id, name, box_art_url }) => ({
      id,
      name,
      image: box_art_url,
    }));
    // Offers "Unlisted" while the text is a beginning of that word, in either case: "Unl" adds it,
    // "unlisted x" doesn't. An empty text adds it too.
    return 'unlisted'.startsWith(text.toLowerCase()) ? [...games, unlistedGame] : games;
  }

  async fetchGame(name: string): Promise<Game | undefined> {
    if (name === unlistedGame.name) return unlistedGame;
    const [game] = (await this.request(helix.getGames({ name: [name] }))).data;
    if (!game) return undefined;
    // Twitch gives the picture's address with places for the size: "{width}x{height}" becomes
    // "30x40".
    const { width, height } = this.gameImageSize;
    const image = game.box_art_url.replace('{width}', `${width}`).replace('{height}', `${height}`);
    return { id: game.id, name: game.name, image };
  }

  /** Doesn't wait for Twitch. */
  async sendChatMessage(message: string) {
    // Channel and sender are the same id: the user writes in their own chat.
    const body = { broadcaster_id: this.twitchId, sender_id: this.twitchId, message };
    // The caller's promise is fulfilled even if the message fails, so the failure has to be caught
    // and logged here.
    this.requestTwitch(helix.sendChatMessage({}, body)).catch(failure =>
      warnOfFailure('A chat message was not sent', failure),
    );
  }

  async validateTagsScope() {
    this.SET_HAS_TAGS_PERMISSION(await this.hasScope(scopes.tags));
  }

  async validatePollsScope() {
    this.SET_HAS_POLLS_PERMISSION(await this.hasScope(scopes.polls));
  }

  async validateChatWriteScope() {
    this.SET_HAS_CHAT_WRITE_PERMISSION(await this.hasScope(scopes.chat));
  }

  /**
   * Asks Twitch at each call and keeps nothing, so a token with other scopes counts at once.
   */
  async hasScope(scope: string) {
    return (await this.request(helix.validateToken({}))).scopes.includes(scope);
  }

  fetchNewToken() {
    return this.renewToken('twitch/refresh');
  }

  getHeaders({ url }: PlatformRequest, isAuthorized?: boolean | string) {
    // Addresses under the Helix base need "Bearer"; the token check lies outside it and gets
    // "OAuth".
    const scheme = url.startsWith(getHelixBase()) ? 'Bearer' : 'OAuth';
    return {
      'Client-Id': this.clientId,
      Accept: 'application/vnd.twitchtv.v5+json',
      'Content-Type': 'application/json',
      ...(isAuthorized && { Authorization: `${scheme} ${this.oauthToken}` }),
    };
  }

  /** A failure becomes a stream error. */
  async requestTwitch<Answer>(request: PlatformRequestInfo<Answer>): Promise<Answer> {
    try {
      return await this.request(request);
    } catch (failure) {
      // A status of 400 with "Bad Request" and "No title" gives the details "400 Bad Request No
      // title"; empty parts are dropped. Without a body to read, the failure is put down to the
      // connection.
      const { result } = readFailure<HelixError>(failure);
      const known = errorTypesByMessage.find(([message]) => message.test(result?.message ?? ''));
      this.fail(
        known?.[1] ?? 'PLATFORM_REQUEST_FAILED',
        failure,
        result
          ? [result.status, result.error, result.message].filter(Boolean).join(' ')
          : 'Connection failed',
      );
    }
  }

  /**
   * The flag and the tags belong to the old channel. A flag left over could equal the next user's
   * choice and keep it out of their first update.
   */
  protected override forgetAccount() {
    super.forgetAccount();
    this.isBrandedContent = undefined;
    this.twitchTagsService.setTags([]);
  }

  @mutation()
  private SET_KEY_REFUSAL(message: string) {
    this.state.keyRefusal = message;
  }

  @mutation()
  SET_HAS_POLLS_PERMISSION(hasPermission: boolean) {
    this.state.hasPollsPermission = hasPermission;
  }

  @mutation()
  SET_HAS_TAGS_PERMISSION(hasPermission: boolean) {
    this.state.hasUpdateTagsPermission = hasPermission;
  }

  @mutation()
  SET_HAS_CHAT_WRITE_PERMISSION(hasPermission: boolean) {
    this.state.hasChatWritePermission = hasPermission;
  }
}
