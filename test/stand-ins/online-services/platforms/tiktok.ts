import { identities } from '../account';
import { plainPages } from '../pages';
import { demand, Refusal } from '../replies';
import type { Routes } from '../server';
import { PlatformBehindMaker } from './behind-maker';
import { findGame, searchGames } from './games';

const { username } = identities.tiktok;

/** What the maker says for each standing that a user can have with TikTok. */
const standings = {
  approved: { reason: 1, application_status: { status: 'approved' } },
  /** May stream, but with a server and key entered by hand. */
  legacy: { reason: 2, application_status: { status: 'never_applied' } },
  'never-applied': { reason: 0, application_status: { status: 'never_applied' } },
  rejected: {
    reason: 0,
    application_status: { status: 'rejected', timestamp: '2024-03-04T05:06:07Z' },
  },
  outdated: { reason: -1 },
};

const audiences = [
  { key: 0, label: 'Everyone' },
  { key: 1, label: 'Adults only' },
];

export class TikTok extends PlatformBehindMaker {
  protected readonly platform = 'tiktok';
  standing: keyof typeof standings = 'approved';

  readonly makerRoutes: Routes = {
    'GET /api/v5/tarvo/tiktok/info': request => {
      this.admit(request);
      const { category } = request.query;
      if (category !== undefined) {
        const found = searchGames(category);
        return { categories: found.map(({ id, name }) => ({ game_mask_id: id, full_name: name })) };
      }
      return {
        ...standings[this.standing],
        audience_controls_info: { disable: false, info_type: 0, types: audiences },
        user: { username },
        info: [],
      };
    },
    'POST /api/v5/tarvo/tiktok/stream/start': request => {
      this.admit(request);
      const form = request.fields('multipart', 'title', 'device_platform', 'category');
      demand(!form.category || findGame(form.category), 'the id of a category, or an empty one');
      demand([undefined, '0', '1'].includes(form.audience_type), 'a known audience_type, or none');
      if (this.standing !== 'approved') throw new Refusal(422, 'The user may not go live');
      return { ...this.startBroadcast(form), chat_url: `${this.origin}/chat` };
    },
    'POST /api/v5/tarvo/tiktok/stream/:id/end': (request, id) => this.endBroadcast(request, id),
  };

  readonly routes = plainPages({
    [`/@${username}/live`]: 'Ann on TikTok',
    '/chat': 'TikTok chat',
    '/live_monitor': 'LIVE Center',
    '/producer': 'LIVE Center',
    '/replay': 'Replays',
    '/falcon/*': 'Apply for live access',
    '/community-guidelines/*': 'Community guidelines',
  });
}
