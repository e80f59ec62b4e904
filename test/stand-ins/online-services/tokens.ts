import { randomBytes } from 'node:crypto';
import { Mistake, Refusal } from './replies';

/** Every token and key that was given out. A kind says what one opens: "api", "twitch", "socket". */
export class Tokens {
  private given = new Map<string, { kind: string; isExpired: boolean }>();

  get all() {
    return [...this.given.keys()];
  }

  issue(kind: string): string {
    const token = `${kind}-${randomBytes(12).toString('hex')}`;
    this.given.set(token, { kind, isExpired: false });
    return token;
  }

  /** Also when it has expired. */
  isOfKind(token: string | undefined, kind: string) {
    return this.given.get(token ?? '')?.kind === kind;
  }

  isExpired(token: string) {
    return this.given.get(token)?.isExpired === true;
  }

  check(token: string | undefined, kind: string) {
    if (!token) throw new Mistake(`Expected a token of the kind "${kind}"`, 401);
    if (!this.isOfKind(token, kind)) throw new Mistake(`This is no "${kind}" token of ours`, 401);
    if (this.isExpired(token)) throw new Refusal(401, 'The token has expired');
  }

  /** For those that can be used once. */
  spend(token: string | undefined, kind: string) {
    this.check(token, kind);
    this.given.get(token!)!.isExpired = true;
  }

  expire(kind: string) {
    for (const entry of this.given.values()) if (entry.kind === kind) entry.isExpired = true;
  }
}
