import { Allowance } from 'util/allowance';

const callsAtOnce = 1000;
const callsPerSecond = 500;
/** A long text counts as several calls. */
const charactersPerCall = 4000;
/** A page that goes on for this many calls over its budget doesn't look at the answers. */
const hopelessDebt = 2000;

/** Keeps a page from taking the studio's time with its calls. */
export class CallBudget {
  private readonly allowance = new Allowance(callsAtOnce, callsPerSecond, Infinity);

  spend(characters: number): 'granted' | 'refused' | 'flood' {
    const hadEnough = this.allowance.spend(1 + characters / charactersPerCall);
    if (this.allowance.left <= -hopelessDebt) return 'flood';
    return hadEnough ? 'granted' : 'refused';
  }
}
