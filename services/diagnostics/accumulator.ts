/** The running average of one statistic. */
export class Accumulator {
  average = 0;
  nSamples = 0;
  lastValue: number | undefined;

  sample(value: number) {
    this.lastValue = value;
    this.average = (this.average * this.nSamples + value) / (this.nSamples + 1);
    this.nSamples++;
  }
}
