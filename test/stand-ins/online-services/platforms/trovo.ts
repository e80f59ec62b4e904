import { identities } from '../account';
import { clientIdOf } from '../hosts';
import { plainPages } from '../pages';
import { demand, type Refusal } from '../replies';
import type { ReceivedRequest } from '../request';
import type { Routes, Service } from '../server';
import type { Tokens } from '../tokens';
import { coverOf, coverRoutes, findGame, searchGames } from './games';

const { id, username } = identities.trovo;
const channelId = '4104';

/** Trovo's open platform and site. Tests read and set its members. */
export class Trovo implements Service {
  title = 'Hello from Trovo';
  gameId = '743';
  /** Trovo hands it out behind "live/". */
  streamKey: string;
  viewers = 45;
  followers = 78;

  constructor(private tokens: Tokens) {
    this.streamKey = tokens.issue('trovo-key');
  }

  describe({ status, message }: Refusal) {
    return { status, message };
  }

  readonly routes: Routes = {
    'GET /openplatform/channel': request => {
      this.admit(request);
      return {
        live_title: this.title,
        category_id: this.gameId,
        category_name: findGame(this.gameId)?.name ?? '',
        stream_key: `live/${this.streamKey}`,
        current_viewers: this.viewers,
        followers: this.followers,
      };
    },
    'GET /openplatform/getuserinfo': request => {
      this.admit(request);
      return { userId: id, userName: username, channelId };
    },
    'POST /openplatform/searchcategory': request => {
      this.admit(request);
      const found = searchGames(request.fields('json', 'query').query);
      return { category_info: found.map(game => ({ ...game, icon_url: coverOf(game, request) })) };
    },
    'POST /openplatform/channels/update': request => {
      this.admit(request);
      const change = request.fields('json', 'live_title', 'category_id');
      demand(change.channel_id === channelId, "the id of the user's channel");
      demand(!change.category_id || findGame(change.category_id), 'the id of a category');
      this.title = change.live_title;
      this.gameId = change.category_id || this.gameId;
      return {};
    },
    ...coverRoutes,
    ...plainPages({ [`/chat/${username}`]: 'Trovo chat', [`/${username}`]: 'Ann on Trovo' }),
  };

  private admit(request: ReceivedRequest) {
    demand(request.headers['client-id'] === clientIdOf('trovoClientId'), "the studio's Client-ID");
    this.tokens.check(request.token('OAuth'), 'trovo');
  }
}
