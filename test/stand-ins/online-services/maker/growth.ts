/*
 * Answers for an account's goals, statistics and course from fields in memory, which the handlers
 * read anew at each request. A new goal must have a type that no other goal has, and gets an id by
 * which it is later changed or removed. The routes under `/api` pass through the account's guard,
 * while the course is fetched with a widget token in the path.
 */
import type { Account } from '../account';
import { plainPages } from '../pages';
import { demand, Refusal } from '../replies';
import type { Routes } from '../server';

type Goal = { id: number; type: string; progress: number } & Record<string, unknown>;

/** The account's goals, of which it has none at first, its figures and its course. */
export class Growth {
  goals: Goal[] = [];
  stats = { avg_view_times: 17, viewers: 1260, chatters: 214, chats: 5830 };
  course: object = { enrolled: false, total_progress: 0 };
  private lastId = 0;

  constructor(private readonly account: Account) {}

  get routes(): Routes {
    return {
      ...this.account.guard({
        'GET /api/v5/tarvo/growth/goal': () => this.goals,
        'POST /api/v5/tarvo/growth/goal': request => {
          const fields = ['title', 'image', 'total', 'type', 'progress', 'startDate'];
          const sent = request.fields<Goal>('json', ...fields);
          demand(sent.id === undefined, 'a goal without an id');
          // Only the shape is tested. A missing date becomes the text `undefined`, which fails
          // too.
          demand(/^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/.test(`${sent.startDate}`), 'a date and a time');
          if (this.goals.some(({ type }) => type === sent.type)) {
            throw new Refusal(409, 'There is such a goal already');
          }
          // The id stands after the spread, so that it wins over an `id` of undefined. Ids count
          // from 1, and that of a deleted goal is not given out again.
          this.goals.push({ ...sent, id: ++this.lastId });
          return this.goals.at(-1);
        },
        'PUT /api/v5/tarvo/growth/goal': request => {
          const sent = request.fields<Goal>('json', 'id', 'title', 'total', 'type', 'progress');
          // An unknown id is refused before anything changes. The rest is merged into the stored
          // goal, so what was not sent stays as it was.
          return Object.assign(this.find(sent.id), sent);
        },
        'DELETE /api/v5/tarvo/growth/goal': request => {
          const goal = this.find(request.fields<Goal>('json', 'id').id);
          this.goals = this.goals.filter(other => other !== goal);
          return {};
        },
        'GET /api/v5/tarvo/dashboard-analytics': () => ({ stats: this.stats }),
      }),
      'GET /scholaria/api/user/info/:token': (request, token) => {
        demand(!request.token(), 'no token but that of the address');
        this.account.tokens.check(token, 'widget');
        return { user: this.course };
      },
      ...plainPages({ '/scholaria': 'Scholaria', '/mobile-app': 'Quillmarch Mobile' }),
    };
  }

  private find(id: number) {
    const goal = this.goals.find(goal => goal.id === id);
    if (!goal) throw new Refusal(404, 'There is no such goal');
    return goal;
  }
}
