import { once } from 'node:events';
import { MessageChannel, receiveMessageOnPort, Worker } from 'node:worker_threads';
import type { ChangeBatch, EngineStart, Report } from '../protocol';
import threadSource from './engine-thread.js?raw';

type Arrival = { report: Report } | { ended: string };

/** One engine process, from its start to its end. */
export class EngineProcess {
  /** Lasts as long as the process. */
  private readonly thread: Worker;
  private readonly port: MessageChannel['port1'];
  private readonly arrivals = new SharedArrayBuffer(4);

  constructor(
    entry: string,
    private readonly onReport: (report: Report) => void,
    private readonly onEnd: (reason: string) => void,
  ) {
    const { port1, port2 } = new MessageChannel();
    this.port = port1;
    this.thread = new Worker(threadSource, {
      eval: true,
      workerData: { port: port2, entry, arrivals: this.arrivals },
      transferList: [port2],
      // It only passes messages on. Without a limit it would gather garbage for hundreds of megabytes.
      resourceLimits: { maxOldGenerationSizeMb: 256 },
    });
    this.thread.on('error', error => onEnd(error.message));
    this.port.on('message', arrival => this.take(arrival));
    // The worker may end while the engine runs: that closes the channel.
    this.port.unref();
    this.thread.unref();
  }

  send(message: EngineStart | ChangeBatch) {
    this.port.postMessage({ order: 'send', message });
  }

  /** Everything sent so far still arrives. The process then ends its outputs and itself. */
  async end() {
    const ended = once(this.thread, 'exit');
    this.port.postMessage({ order: 'end' });
    await ended;
  }

  kill() {
    this.port.postMessage({ order: 'kill' });
  }

  /** Blocks the caller, and hands over what arrives meanwhile. False when the time is up: a standstill takes little of it. */
  waitUntil(isDone: () => boolean, limitMs: number): boolean {
    const arrivals = new Int32Array(this.arrivals);
    const lookMs = limitMs / 10;
    let leftMs = limitMs;
    while (!isDone()) {
      const seen = Atomics.load(arrivals, 0);
      const received = receiveMessageOnPort(this.port);
      if (received) {
        this.take(received.message);
        continue;
      }
      if (leftMs <= 0) return false;
      const start = performance.now();
      Atomics.wait(arrivals, 0, seen, lookMs);
      leftMs -= Math.min(lookMs, performance.now() - start);
    }
    return true;
  }

  private take(arrival: Arrival) {
    if ('ended' in arrival) this.onEnd(arrival.ended);
    else this.onReport(arrival.report);
  }
}
