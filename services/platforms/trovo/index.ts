/*
 * Connects the studio to a Trovo channel: reads its key, title and category, and sends changes
 * back. prepopulateInfo fills the state from three requests, and beforeGoLive turns that state
 * into the stream target before it updates the channel. Both beforeGoLive and putChannelInfo first
 * make sure that the channel has been read, so either can be the first call. Viewer and follower
 * counts are read anew from the channel at each call.
 */
import { InheritMutations, mutation } from 'services/core';
import { getAddress, getClientId, getIngestServer } from 'services/hosts/addresses';
import type { GoLiveSettingsRecord } from 'services/settings/streaming/records';
import { sleep } from 'util/time';
import { forThisAccount } from '../account-requests';
import { required, toCount } from '../answers';
import { BasePlatformService, basePlatformState } from '../base-platform';
import { endpointsAt } from '../endpoints';
import type {
  Game,
  PlatformCapability,
  PlatformRequestInfo,
  PlatformServiceInterface,
  PlatformSettings,
  PlatformState,
} from '../platform-interface';

export interface TrovoSettings extends PlatformSettings {
  /** The category's id. */
  game: string;
}

interface TrovoState extends PlatformState<TrovoSettings> {
  userInfo: { userId: string; channelId: string };
  /** The channel's category. */
  channelInfo: { gameId: string; gameName: string; gameImage: string };
}

/**
 * One answer serves for the stream key, the title and category, and both counts.
 */
interface Channel {
  live_title: string;
  category_id: string;
  category_name: string;
  stream_key: string;
  current_viewers: number;
  followers: number;
}

interface Categories {
  category_info?: { id: string; name: string; icon_url?: string }[];
}

type ChannelUpdate = Pick<Channel, 'live_title' | 'category_id'> & { channel_id: string };

const getApiBase = () => getAddress('trovoApi', '/openplatform');
const call = endpointsAt(getApiBase);
/**
 * The type arguments are the parameters, the answer and the body, in that order. An entry only
 * describes a request; requestTrovo sends it.
 */
const openPlatform = {
  getChannel: call<object, Channel>('GET', '/channel'),
  getUserInfo: call<object, TrovoState['userInfo']>('GET', '/getuserinfo'),
  searchCategory: call<object, Categories, { query: string }>('POST', '/searchcategory'),
  updateChannel: call<object, unknown, ChannelUpdate>('POST', '/channels/update'),
};

/** The settings reach the windows before the word that they are there. */
const settlingTime = 50;

@InheritMutations()
export class TrovoService
  extends BasePlatformService<TrovoState>
  implements PlatformServiceInterface
{
  static override initialState: TrovoState = {
    ...basePlatformState,
    settings: { title: '', game: '' },
    userInfo: { userId: '', channelId: '' },
    channelInfo: { gameId: '', gameName: '', gameImage: '' },
  };

  readonly platform = 'trovo';
  readonly displayName = 'Trovo';
  readonly gameImageSize = { width: 30, height: 40 };
  protected override readonly hasLastingKey = true;
  readonly capabilities = new Set<PlatformCapability>([
    'title',
    'chat',
    'themes',
    'tallylines',
    'viewerCount',
  ]);
  readonly authWindowOptions = { width: 600, height: 800 };
  readonly liveDockEnabled = true;

  get apiBase() {
    return getApiBase();
  }

  get rtmpServer() {
    return getIngestServer('trovoIngest');
  }

  get streamPageUrl() {
    return getAddress('trovoWeb', `/${this.username}`);
  }

  get chatUrl() {
    return getAddress('trovoWeb', `/chat/${this.username}`);
  }

  /**
   * All three requests come before the first change of state, so a failure in one of them leaves
   * the old state whole. The category is searched by name because the channel's answer has no
   * picture of it.
   */
  async prepopulateInfo() {
    const isCurrent = this.watchSettings();
    const channel = await this.fetchChannelInfo();
    // A key such as "live/abc" is stored below as "abc"; one without that part is stored
    // unchanged.
    const key = required(channel.stream_key, 'stream key');
    const { userId, channelId } = await this.requestTrovo(openPlatform.getUserInfo({}));
    const game = await this.fetchGame(channel.category_name);

    this.SET_USER_INFO({ userId, channelId });
    // The server's address ends with these letters already.
    this.SET_STREAM_KEY(key.replace('live/', ''));
    // Key and ids are stored in any case, but title and category only if the watch begun before
    // the requests still holds.
    if (isCurrent()) {
      this.SET_STREAM_SETTINGS({ title: channel.live_title, game: channel.category_id });
      this.SET_CHANNEL_INFO({
        gameId: channel.category_id,
        gameName: channel.category_name,
        gameImage: game?.image ?? '',
      });
    }
    await forThisAccount(sleep(settlingTime));
    this.SET_PREPOPULATED(true);
  }

  /**
   * The settings must be completed before the key is taken from the state, since that step may be
   * what puts the key there. The platform context is set last, so a failed channel update leaves
   * it alone.
   */
  async beforeGoLive(goLiveSettings: GoLiveSettingsRecord) {
    const settings = await this.completeIfUnprepared(this.getOwnSettings(goLiveSettings));
    const { streamKey: key } = this.state;
    this.setStreamTarget({ streamType: 'rtmp_custom', key, server: this.rtmpServer });
    await this.putChannelInfo(settings);
    this.setPlatformContext('trovo');
  }

  /**
   * After beforeGoLive the check for an unread channel finds nothing to do; it counts when this is
   * the first call.
   */
  async putChannelInfo(given: TrovoSettings) {
    const settings = await this.completeIfUnprepared(given);
    this.UPDATE_STREAM_SETTINGS(settings);
    const { channelId } = this.state.userInfo;
    await this.requestTrovo(
      openPlatform.updateChannel(
        {},
        { channel_id: channelId, live_title: settings.title, category_id: settings.game },
      ),
    );
  }

  /** Without the Go Live window nobody has read the channel: its key is unknown, and its title must not go. */
  private async completeIfUnprepared(settings: TrovoSettings): Promise<TrovoSettings> {
    // Once the channel has been read, the settings go out as given, even with an empty title.
    // Before that, empty fields are filled: title "" and game "743" on a channel titled "Hello"
    // become "Hello" and "743".
    if (this.state.isPrepopulated) return settings;
    await this.prepopulateInfo();
    const { title, game } = this.state.settings;
    return { ...settings, title: settings.title || title, game: settings.game || game };
  }

  fetchChannelInfo() {
    return this.requestTrovo(openPlatform.getChannel({}));
  }

  override async fetchViewerCount() {
    return toCount((await this.fetchChannelInfo()).current_viewers);
  }

  async fetchFollowers() {
    return toCount((await this.fetchChannelInfo()).followers);
  }

  async searchGames(query: string): Promise<Game[]> {
    const { category_info } = await this.requestTrovo(openPlatform.searchCategory({}, { query }));
    // An answer without the list counts as no hits.
    return (category_info ?? []).map(({ id, name, icon_url }) => ({ id, name, image: icon_url }));
  }

  /**
   * Takes the first hit of the search. Without hits it gives undefined, for which prepopulateInfo
   * stores an empty picture.
   */
  async fetchGame(name: string): Promise<Game | undefined> {
    return (await this.searchGames(name))[0];
  }

  fetchNewToken() {
    return this.renewToken('trovo/refresh');
  }

  /**
   * Without a token the spread adds nothing, so the Authorization header is absent rather than
   * empty.
   */
  getHeaders() {
    return {
      Accept: 'application/json',
      'Content-Type': 'application/json',
      'Client-ID': getClientId('trovoClientId'),
      ...(this.oauthToken && { Authorization: `OAuth ${this.oauthToken}` }),
    };
  }

  /** A failure becomes a stream error. */
  requestTrovo<Answer>(request: PlatformRequestInfo<Answer>): Promise<Answer> {
    return this.requestOrFail(request);
  }

  @mutation()
  SET_USER_INFO(userInfo: TrovoState['userInfo']) {
    this.state.userInfo = userInfo;
  }

  @mutation()
  SET_CHANNEL_INFO(channelInfo: TrovoState['channelInfo']) {
    this.state.channelInfo = channelInfo;
  }
}
