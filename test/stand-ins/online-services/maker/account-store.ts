/*
 * Keeps the things of all users in one list, while lookups see those of the account's present user
 * alone. Another user's thing therefore gets the same 404 as one that doesn't exist.
 */
import type { Account } from '../account';
import { Refusal } from '../replies';
import type { Routes } from '../server';

/** Things that belong to a user. With another `userId` the account is another user's, who sees none of them. */
export class AccountStore<Fields extends object> {
  private stored: { userId: number; thing: Fields & { id: number } }[] = [];
  private lastId = 0;

  constructor(private readonly account: Account) {}

  get all() {
    return this.stored
      .filter(({ userId }) => userId === this.account.userId)
      .map(({ thing }) => thing);
  }

  add(fields: Fields) {
    // The count is shared by all users and never falls, so a removed id doesn't return. Standing
    // last, it wins over an `id` among the fields.
    const thing = { ...fields, id: ++this.lastId };
    this.stored.push({ userId: this.account.userId, thing });
    return thing;
  }

  get(id: number | string) {
    // Ids from a path are texts, so 7 and "7" must match.
    const thing = this.all.find(candidate => String(candidate.id) === String(id));
    if (!thing) throw new Refusal(404, `This account has nothing with the id ${id}`);
    return thing;
  }

  remove(id: number | string) {
    const removed = this.get(id);
    this.stored = this.stored.filter(({ thing }) => thing !== removed);
  }

  protected authorized(routes: Routes): Routes {
    return this.account.guard(routes);
  }
}
