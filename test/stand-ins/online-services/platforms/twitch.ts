import { randomUUID } from 'node:crypto';
import { STATUS_CODES } from 'node:http';
import type * as Helix from 'ts-twitch-api';
import { identities } from '../account';
import { clientIdOf } from '../hosts';
import { plainPages } from '../pages';
import { demand, noContent, Refusal } from '../replies';
import type { ReceivedRequest } from '../request';
import type { Routes, Service } from '../server';
import type { Tokens } from '../tokens';
import { coverOf, coverRoutes, findGame, games, searchGames } from './games';
import { chatPage, emoteScript } from './twitch-chat';

const { id, username } = identities.twitch;
const clientIds = [clientIdOf('twitchClientId'), clientIdOf('betaTwitchClientId')];

const labelNames = {
  DebatedSocialIssuesAndPolitics: 'Politics and Sensitive Social Issues',
  DrugsIntoxication: 'Drugs or Intoxication',
  Gambling: 'Gambling',
  MatureGame: 'Mature-rated game',
  ProfanityVulgarity: 'Profanity or Vulgarity',
  SexualThemes: 'Sexual Themes',
  ViolentGraphic: 'Violent and Graphic Depictions',
};

/** Twitch's API, identity service and site. Tests read and set its members. */
export class Twitch implements Service {
  channel: Helix.ChannelInformation = {
    broadcaster_id: id,
    broadcaster_login: username,
    broadcaster_name: 'Ann',
    broadcaster_language: 'en',
    title: 'Hello from Twitch',
    game_id: '743',
    game_name: 'Chess',
    delay: 0,
    tags: [],
    content_classification_labels: [],
    is_branded_content: false,
  };
  streamKey: string;
  scopes = [
    ...['channel:read:stream_key', 'user:edit:broadcast', 'channel:manage:broadcast'],
    ...['user:write:chat', 'chat:read'],
  ];
  /** Without it the stream key is refused. */
  hasTwoFactor = true;
  /** In lower case. A title or a tag that has one is refused. */
  bannedWords = ['forbidden'];
  /** Null while the channel isn't live. */
  viewers: number | null = 12;
  followers = 340;
  readonly chatMessages: string[] = [];
  /** How often the channel's flag for branded content may still be set. */
  brandedContentChanges = 2;

  constructor(private tokens: Tokens) {
    this.streamKey = tokens.issue('twitch-key');
  }

  describe({ status, message }: Refusal) {
    return { status, error: STATUS_CODES[status], message };
  }

  readonly routes: Routes = {
    'GET /oauth2/validate': request => {
      this.tokens.check(request.token('OAuth'), 'twitch');
      return { login: username, user_id: id, scopes: this.scopes };
    },
    'GET /helix/streams/key': (request): Helix.GetStreamKeyResponse => {
      this.admit<Helix.GetStreamKeyParams>(request, 'broadcaster_id');
      this.checkScope('channel:read:stream_key');
      if (!this.hasTwoFactor) throw new Refusal(403, 'Two-factor authentication is required');
      return { data: [{ stream_key: this.streamKey }] };
    },
    'GET /helix/channels': (request): Helix.GetChannelInformationResponse => {
      this.admit<Helix.GetChannelInformationParams>(request, 'broadcaster_id');
      return { data: [this.channel] };
    },
    'PATCH /helix/channels': request => {
      this.admit<Helix.ModifyChannelInformationParams>(request, 'broadcaster_id');
      this.updateChannel(request.fields('json'));
      return noContent();
    },
    'GET /helix/content_classification_labels': (
      request,
    ): Helix.GetContentClassificationLabelsResponse => {
      this.admit(request);
      const labels = Object.entries(labelNames);
      return { data: labels.map(([id, name]) => ({ id, name, description: `About: ${name}` })) };
    },
    'GET /helix/games': (request): Helix.GetGamesResponse => {
      this.admit(request);
      const wanted = request.parameter('name' satisfies keyof Helix.GetGamesParams);
      const found = games.filter(({ name }) => name === wanted);
      return {
        data: found.map(game => ({
          ...game,
          box_art_url: coverOf(game, request, '{width}x{height}'),
          igdb_id: '',
        })),
      };
    },
    'GET /helix/search/categories': (request): Helix.SearchCategoriesResponse => {
      this.admit(request);
      const { query }: Partial<Helix.SearchCategoriesParams> = request.query;
      demand(query !== undefined, 'the parameter query');
      const found = searchGames(query);
      return { data: found.map(game => ({ ...game, box_art_url: coverOf(game, request) })) };
    },
    'GET /helix/users': (request): Helix.GetUsersResponse => {
      this.admit<Helix.GetUsersParams>(request, 'id');
      return { data: [this.user] };
    },
    'GET /helix/streams': (request): Helix.GetStreamsResponse => {
      this.admit<Helix.GetStreamsParams>(request, 'user_id');
      return { data: this.viewers === null ? [] : [this.describeStream(this.viewers)] };
    },
    // Who they are, it tells only with another scope.
    'GET /helix/channels/followers': (request): Helix.GetChannelFollowersResponse => {
      this.admit<Helix.GetChannelFollowersParams>(request, 'broadcaster_id');
      return { total: this.followers, data: [] };
    },
    'POST /helix/chat/messages': (request): Helix.SendChatMessageResponse => {
      this.admit(request);
      const body = request.fields<Helix.SendChatMessageBody>('json', 'message');
      demand(body.broadcaster_id === id && body.sender_id === id, 'the user as both parties');
      this.checkScope('user:write:chat');
      this.chatMessages.push(body.message);
      return { data: [{ message_id: randomUUID(), is_sent: true }] };
    },
    ...coverRoutes,
    [`GET /popout/${username}/chat`]: chatPage,
    'GET /extensions/bttv.js': emoteScript('bttv'),
    'GET /extensions/ffz.js': emoteScript('ffz'),
    ...plainPages({
      '/popout/frankerfacez/chat': 'FrankerFaceZ settings',
      [`/${username}`]: 'Ann on Twitch',
    }),
  };

  /** `userParameter` is the one that must name our user. */
  private admit<Query>(request: ReceivedRequest, userParameter?: keyof Query & string) {
    demand(clientIds.includes(String(request.headers['client-id'])), "the studio's Client-Id");
    this.tokens.check(request.token(), 'twitch');
    if (userParameter) demand(request.query[userParameter] === id, `${userParameter}=${id}`);
  }

  private checkScope(scope: string) {
    if (!this.scopes.includes(scope)) throw new Refusal(401, `Missing scope: ${scope}`);
  }

  private updateChannel(change: Helix.ModifyChannelInformationBody) {
    const { content_classification_labels: labels = [], game_id, ...rest } = change;
    for (const name of Object.keys(rest)) demand(name in this.channel, `no field ${name}`);
    for (const label of labels) {
      // Twitch sets "MatureGame" itself, by the game.
      const canBeSet = label.id in labelNames && String(label.id) !== 'MatureGame';
      demand(canBeSet && typeof label.is_enabled === 'boolean', 'labels that a user can switch');
    }
    const game = findGame(game_id ?? this.channel.game_id);
    demand(game || !Number(game_id), 'the id of a game');
    if (rest.tags) this.checkScope('channel:manage:broadcast');
    demand(rest.title !== '', 'a title');
    const tags = rest.tags ?? [];
    demand(tags.length <= 10, 'at most 10 tags');
    demand(
      tags.every(tag => /^[\p{L}\p{N}\p{M}]{1,25}$/u.test(tag)),
      'tags of 1 to 25 letters and digits',
    );
    this.moderate(rest);
    if (rest.is_branded_content !== undefined && this.brandedContentChanges-- <= 0) {
      throw new Refusal(409, 'The branded content flag was set too frequently');
    }

    const enabled = new Set(this.channel.content_classification_labels);
    for (const { id, is_enabled } of labels) enabled[is_enabled ? 'add' : 'delete'](id);
    Object.assign(this.channel, rest, {
      game_id: game?.id ?? '',
      game_name: game?.name ?? '',
      content_classification_labels: [...enabled],
    });
  }

  private moderate({ title = '', tags = [] }: Helix.ModifyChannelInformationBody) {
    const isBanned = (text: string) =>
      this.bannedWords.some(word => text.toLowerCase().includes(word));
    if (isBanned(title)) throw new Refusal(400, 'Status contains banned words.');
    const refused = tags.filter(isBanned).join(', ');
    if (!refused) return;
    const message = 'One or more tags were not applied because they failed a moderation check';
    throw new Refusal(400, `${message}: [${refused}]`);
  }

  private get user(): Helix.User {
    return {
      id,
      login: this.channel.broadcaster_login,
      display_name: this.channel.broadcaster_name,
      type: '',
      broadcaster_type: 'affiliate',
      description: '',
      profile_image_url: '',
      offline_image_url: '',
      view_count: 0,
      created_at: '2020-01-01T00:00:00Z',
    };
  }

  private describeStream(viewers: number): Helix.Stream {
    const { broadcaster_login, broadcaster_name, game_id, game_name, title, tags } = this.channel;
    return {
      id: '1',
      user_id: id,
      user_login: broadcaster_login,
      user_name: broadcaster_name,
      game_id,
      game_name,
      title,
      tags,
      type: 'live',
      viewer_count: viewers,
      started_at: new Date().toISOString(),
      language: 'en',
      thumbnail_url: '',
      tag_ids: [],
      is_mature: false,
    };
  }
}
