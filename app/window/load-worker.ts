import { inspect } from 'node:util';

// The worker itself reports what goes wrong from its first line on, but not that it has none.
import('./worker').catch(error => {
  process.send?.([{ channel: 'startupError', args: [inspect(error)] }]);
});
