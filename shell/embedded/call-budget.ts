const callsAtOnce = 1000;
const callsPerSecond = 500;
/** A long text counts as several calls. */
const charactersPerCall = 50_000;
/** A page that goes on for this many calls over its budget doesn't look at the answers. */
const hopelessDebt = 2000;

/** Keeps a page from taking the studio's time with its calls. */
export class CallBudget {
  private left = callsAtOnce;
  private lastCall = performance.now();

  spend(characters: number): 'granted' | 'refused' | 'flood' {
    const now = performance.now();
    this.left = Math.min(callsAtOnce, this.left + ((now - this.lastCall) * callsPerSecond) / 1000);
    this.lastCall = now;
    const hadEnough = this.left >= 1;
    this.left -= Math.min(callsAtOnce, 1 + characters / charactersPerCall);
    if (hadEnough) return 'granted';
    return this.left > -hopelessDebt ? 'refused' : 'flood';
  }
}
