/** What somebody may use up. It grows back with time, and can be overdrawn. */
export class Allowance {
  private amount: number;
  private lastLook = performance.now();

  /** @param deepestDebt What is spent beyond it is forgiven. */
  constructor(
    private readonly atOnce: number,
    private readonly perSecond: number,
    private readonly deepestDebt = atOnce,
  ) {
    this.amount = atOnce;
  }

  get left(): number {
    const now = performance.now();
    const grown = ((now - this.lastLook) * this.perSecond) / 1000;
    this.lastLook = now;
    this.amount = Math.min(this.atOnce, this.amount + grown);
    return this.amount;
  }

  /** False when not even 1 was left. It counts all the same: who doesn't stop gets nothing more. */
  spend(cost = 1): boolean {
    const { left } = this;
    this.amount = Math.max(-this.deepestDebt, left - cost);
    return left >= 1;
  }
}
