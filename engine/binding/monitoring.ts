import type { Change } from '../protocol';
import { journal, type Recorded } from './journal';
import { advanced } from './settings/general';

/** The one setting that takes effect at once. Touched whenever the settings may have changed. */
export const monitoring: Recorded = {
  toChange: (): Change => ({ op: 'put-monitoring', device: advanced.text('MonitoringDeviceName') }),
};

journal.add(monitoring);
