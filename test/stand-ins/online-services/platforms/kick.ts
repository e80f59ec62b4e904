import { identities } from '../account';
import { plainPages } from '../pages';
import { demand, json } from '../replies';
import type { ReceivedRequest } from '../request';
import type { Routes } from '../server';
import { PlatformBehindMaker } from './behind-maker';
import { coverOf, findGame, type Game, searchGames } from './games';

const { id: platformId, username } = identities.kick;

/** Kick counts its categories in numbers. */
const asCategory = ({ id, name }: Game) => ({ id: Number(id), name });

export class Kick extends PlatformBehindMaker {
  protected readonly platform = 'kick';
  title = 'Hello from Kick';
  gameId = '743';
  viewers = 56;

  readonly makerRoutes: Routes = {
    'GET /api/v5/tarvo/kick/info': this.withToken(request => {
      const { category } = request.query;
      if (category === undefined) {
        return {
          channel: { title: this.title, category: asCategory(findGame(this.gameId)!) },
          stream: { viewer_count: this.viewers },
        };
      }
      const describe = (game: Game) => ({ ...asCategory(game), thumbnail: coverOf(game, request) });
      return { categories: searchGames(category).map(describe) };
    }),
    'PUT /api/v5/tarvo/kick/info': this.withToken(request => {
      const { title, category } = request.fields('form', 'title', 'category');
      this.setChannel(title, category || this.gameId);
      return { success: true };
    }),
    'POST /api/v5/tarvo/kick/stream/start': this.withToken(request => {
      const form = request.fields('multipart', 'title', 'category');
      this.setChannel(form.title, form.category);
      return {
        ...this.startBroadcast(form),
        channel_name: username,
        chat_url: `${this.origin}/popout/${username}/chat`,
        platform_id: platformId,
      };
    }),
    'POST /api/v5/tarvo/kick/stream/:id/end': (request, id) => this.endBroadcast(request, id),
  };

  readonly routes = plainPages({
    [`/${username}`]: 'Ann on Kick',
    [`/popout/${username}/chat`]: 'Kick chat',
    '/stream': 'Kick dashboard',
  });

  /** The maker passes on, under `data`, that Kick refuses the account's token. */
  private withToken(answer: (request: ReceivedRequest) => unknown) {
    return (request: ReceivedRequest) => {
      this.admit(request);
      if (!this.account.tokens.isExpired(this.account.links.kick!.token)) return answer(request);
      return json({ data: { code: 401, message: 'The token has expired' } }, 401);
    };
  }

  private setChannel(title: string, gameId: string) {
    demand(findGame(gameId), 'the id of a category');
    this.title = title;
    this.gameId = gameId;
  }
}
