/**
 * The thread of the outputs. Handing a picture to an encoder takes many small steps: here they never
 * wait for the compositor, and a slow disk or server never holds up the compositor.
 */
import { parentPort, workerData } from 'node:worker_threads';
import { complainTo } from 'engine/process/complaints';
import type { EngineTime } from 'engine/process/parts';
import type { Report } from 'engine/protocol';
import { systemTime } from 'util/system-time';
import { EngineOutputs } from './engine-outputs';
import { holdPicture } from './lent-picture';
import type { FromOutputs, ThreadStart, ToOutputs } from './thread-messages';

const figuresEveryMs = 500;

const start = workerData as ThreadStart;
const difference = performance.now() - start.engineTime - (systemTime() - start.systemTime);
const toOwnTime = (time: EngineTime) => time + difference;

const say = (message: FromOutputs) => parentPort?.postMessage(message);

const tell = (report: Report) => say({ say: 'report', report });
const outputs = new EngineOutputs(tell, needs => say({ say: 'needs', needs }));

const complain = complainTo(tell);
// a fault in one output must not end the others
process.on('uncaughtException', complain);
process.on('unhandledRejection', complain);

let wasRunning = false;
setInterval(() => {
  // once more after the last one, to tell that nothing is sent any longer
  if (outputs.isRunning || wasRunning) say({ say: 'figures', figures: outputs.figures() });
  wasRunning = outputs.isRunning;
}, figuresEveryMs);

parentPort?.on('message', (message: ToOutputs) => {
  switch (message.say) {
    case 'change':
      return outputs.apply(message.change, toOwnTime(message.time));
    case 'picture': {
      const { picture } = message;
      const hold = holdPicture(picture);
      const release = hold();
      try {
        return outputs.onPicture({ ...picture, time: toOwnTime(picture.time), hold });
      } finally {
        release();
      }
    }
    case 'sound':
      return outputs.onSound({ ...message.block, time: toOwnTime(message.block.time) });
    case 'end':
      return void outputs.end().then(() => say({ say: 'ended' }));
    default:
      message satisfies never;
  }
});
