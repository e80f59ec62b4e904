import { Worker } from 'node:worker_threads';
import { LateAnswer } from 'util/ask-program';
import type { MediaInput } from './media-input';
import type { MediaStreams, StreamEvents, StreamOptions } from './media-streams';
import type { MediaInfo } from './probe';

export type Order = { id: number } & (
  | { order: 'open'; options: StreamOptions }
  | { order: 'place'; address: number }
  | { order: 'pause-sound'; isPaused: boolean }
  | { order: 'close' }
  | { order: 'probe'; input: MediaInput }
);

export type Message = { id: number } & (
  | { event: 'size'; width: number; height: number }
  | { event: 'frame'; address: number }
  | { event: 'sound'; bytes: Uint8Array }
  | { event: 'end'; complaint: string }
  | { event: 'closed' }
  | { event: 'probed'; info: MediaInfo }
  | { event: 'not-probed'; reason: string; isLate: boolean }
);

/** The same as `mediaHere`, in a thread of its own. */
export function mediaInThread(file: URL, memory: WebAssembly.Memory): MediaStreams {
  const thread = new Worker(file, { workerData: memory });
  thread.unref();
  const listeners = new Map<number, (message: Message) => void>();
  thread.on('message', (message: Message) => listeners.get(message.id)?.(message));
  let lastId = 0;
  const say = (order: Order) => thread.postMessage(order);

  return {
    open(options, events) {
      const id = ++lastId;
      listeners.set(id, message => {
        tell(events, message);
        if (message.event === 'closed') listeners.delete(id);
      });
      say({ id, order: 'open', options });
      return {
        addPlace: address => say({ id, order: 'place', address }),
        pauseSound: isPaused => say({ id, order: 'pause-sound', isPaused }),
        close: () => say({ id, order: 'close' }),
      };
    },
    probe: input =>
      new Promise((resolve, reject) => {
        const id = ++lastId;
        listeners.set(id, message => {
          listeners.delete(id);
          if (message.event === 'probed') resolve(message.info);
          else if (message.event === 'not-probed')
            reject(message.isLate ? new LateAnswer() : new Error(message.reason));
        });
        say({ id, order: 'probe', input });
      }),
  };
}

function tell(events: StreamEvents, message: Message) {
  if (message.event === 'size') events.onSize?.(message.width, message.height);
  else if (message.event === 'frame') events.onFrame(message.address);
  else if (message.event === 'sound') events.onSound?.(message.bytes);
  else if (message.event === 'end') events.onEnd(message.complaint);
  else if (message.event === 'closed') events.onClosed();
}
