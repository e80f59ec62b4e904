import { Service } from 'services/core';

/** Times of this run that tell how fast the studio started; they stand in the log. */
export class MetricsService extends Service {
  recordMetric(name: string, value: number) {
    console.log(`Metric ${name}: ${value}`);
  }
}
