/** Reads media beside the thread that composes: films are many small pieces, and commands start slowly. */
import { parentPort, workerData } from 'node:worker_threads';
import { LateAnswer } from 'util/ask-program';
import type { Message, Order } from './media-client';
import { mediaHere, type OpenStream } from './media-streams';

const media = mediaHere(workerData as WebAssembly.Memory);
const streams = new Map<number, OpenStream>();
const say = (message: Message) => parentPort?.postMessage(message);

parentPort?.on('message', (order: Order) => {
  const { id } = order;
  switch (order.order) {
    case 'open':
      streams.set(
        id,
        media.open(order.options, {
          onSize: (width, height) => say({ id, event: 'size', width, height }),
          onFrame: address => say({ id, event: 'frame', address }),
          onSound: bytes => say({ id, event: 'sound', bytes }),
          onEnd: complaint => say({ id, event: 'end', complaint }),
          onClosed: () => say({ id, event: 'closed' }),
        }),
      );
      break;
    case 'place':
      streams.get(id)?.addPlace(order.address);
      break;
    case 'pause-sound':
      streams.get(id)?.pauseSound(order.isPaused);
      break;
    case 'close':
      streams.get(id)?.close();
      streams.delete(id);
      break;
    case 'probe':
      media.probe(order.input).then(
        info => say({ id, event: 'probed', info }),
        (error: Error) => {
          const isLate = error instanceof LateAnswer;
          say({ id, event: 'not-probed', reason: error.message, isLate });
        },
      );
      break;
    default:
      order satisfies never;
  }
});
