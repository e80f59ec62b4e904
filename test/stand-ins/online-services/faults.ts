/** What a call gets in place of its answer. */
export type Fault =
  /** The connection stays open and silent. */
  | 'nothing'
  | 'hang-up'
  /** A maintenance page, with the status of success. */
  | 'html'
  /** The connection ends in the middle of the body. */
  | 'cut'
  /** What was asked is done, and the answer is 503. */
  | 'done-503'
  /** This status, with an error in the shape that the service gives its errors. */
  | number
  | { status: number; message: string; reason?: string | number }
  /** Exactly this JSON. */
  | { status?: number; body: unknown };

/** Method and path as "GET /helix/users", or a pattern for them. */
export type Calls = string | RegExp;

export const isAmong = (call: string, calls: Calls) =>
  typeof calls === 'string' ? call === calls : calls.test(call);

/** The trouble that a test has ordered. */
export class Faults {
  private orders: { calls: Calls; fault: Fault; times: number }[] = [];
  private holds: { calls: Calls; arrive(): void; released: Promise<void> }[] = [];

  /** The latest order goes first. Gives the function that ends it. */
  fail(calls: Calls, fault: Fault, times = Infinity) {
    const order = { calls, fault, times };
    this.orders.unshift(order);
    return () => {
      order.times = 0;
    };
  }

  /** The answers to these calls are made when they arrive, but wait for `release`. */
  hold(calls: Calls) {
    let arrive!: () => void;
    let release!: () => void;
    const arrived = new Promise<void>(resolve => (arrive = resolve));
    const released = new Promise<void>(resolve => (release = resolve));
    this.holds.push({ calls, arrive, released });
    return { arrived, release };
  }

  take(call: string): Fault | undefined {
    const order = this.orders.find(({ calls, times }) => times > 0 && isAmong(call, calls));
    if (order) order.times--;
    return order?.fault;
  }

  async waitForRelease(call: string) {
    const holds = this.holds.filter(({ calls }) => isAmong(call, calls));
    for (const { arrive } of holds) arrive();
    await Promise.all(holds.map(({ released }) => released));
  }
}
