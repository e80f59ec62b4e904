/** Lets asynchronous sequences run one after the other, in the order in which they asked. */
export class Mutex {
  private locked = false;
  private waiting: (() => void)[] = [];

  /** Gives the function that ends the turn. */
  async wait(): Promise<() => void> {
    if (this.locked) await new Promise<void>(resolve => this.waiting.push(resolve));
    this.locked = true;
    return () => this.unlock();
  }

  unlock() {
    const next = this.waiting.shift();
    // The next in the row takes over a lock that stays closed, so nobody gets in before it.
    if (next) next();
    else this.locked = false;
  }

  /** Settled once everybody who asked before has finished. */
  async synchronize() {
    (await this.wait())();
  }

  async do<T>(run: () => T | Promise<T>): Promise<T> {
    const unlock = await this.wait();
    try {
      return await run();
    } finally {
      unlock();
    }
  }
}
