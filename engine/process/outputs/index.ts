import { Worker } from 'node:worker_threads';
import type {
  ComposedPicture,
  EngineTime,
  OutputFigures,
  PictureConsumer,
  Tell,
} from 'engine/process/parts';
import type { SoundSide } from 'engine/process/sound';
import type { Change, OutputSignalInfo, RenderingMode, Report } from 'engine/protocol';
import { systemTime } from 'util/system-time';
import { code } from './signals';
import type { FromOutputs, Needs, ThreadStart, ToOutputs } from './thread-messages';

const noFigures: OutputFigures = {
  droppedFrames: 0,
  droppedPercentage: 0,
  bandwidth: 0,
  encodedFrames: new Map(),
  skippedFrames: new Map(),
};

const concerned = new Set<Change['op']>([
  'put-global',
  'put-camera',
  'start-output',
  'stop-output',
  'split-recording',
  'save-replay',
]);

/** The outputs as the thread that composes sees them: nothing here waits. */
export class OutputsThread implements PictureConsumer {
  private thread: Worker;
  /** Outputs that have begun and not reported their end, by what their signals have in common. */
  private running = new Map<string, OutputSignalInfo>();
  /** Of the pictures that the thread may still read. */
  private readers = new Set<Int32Array>();
  private needs: Needs = { pictures: [], sound: false };
  private lastFigures = noFigures;
  /** Each thread must know whether stream and recording are rendered apart. */
  private global: Change | null = null;
  private stopListening: (() => void) | null = null;
  private onEnded: (() => void) | null = null;

  constructor(
    private file: URL,
    private tell: Tell,
    private sound: Pick<SoundSide, 'listen'>,
  ) {
    this.thread = this.start();
  }

  /** Each change of the model, in order. What ends an output does so at that time. */
  apply(change: Change, time: EngineTime = performance.now()) {
    if (change.op === 'put-global') this.global = change;
    if (concerned.has(change.op)) this.say({ say: 'change', change, time });
  }

  wants(contextId: number, mode: RenderingMode) {
    return this.needs.pictures.some(need => need.contextId === contextId && need.mode === mode);
  }

  misses(contextId: number) {
    return this.needs.pictures.some(need => need.contextId === contextId && need.hasBegun);
  }

  onPicture(picture: ComposedPicture) {
    for (const readers of this.readers) {
      if (Atomics.load(readers, 0) === 0) this.readers.delete(readers);
    }
    this.readers.add(picture.readers);
    Atomics.add(picture.readers, 0, 1);
    this.say({ say: 'picture', picture });
  }

  figures() {
    return this.lastFigures;
  }

  /** Ends every output in order; settled once all files are complete. */
  async end() {
    const ended = new Promise<void>(resolve => {
      this.onEnded = resolve;
    });
    this.say({ say: 'end' });
    await ended;
    // A thread that still asks a share which is away never ends.
    void this.thread.terminate();
  }

  private start(): Worker {
    const start: ThreadStart = { engineTime: performance.now(), systemTime: systemTime() };
    const thread = new Worker(this.file, { workerData: start });
    thread.on('message', (message: FromOutputs) => this.onMessage(message));
    thread.on('error', ({ message }) => this.tell({ report: 'log', level: 'error', message }));
    thread.on('exit', () => this.onExit());
    return thread;
  }

  /** Nobody may wait for an output that is gone; the next one finds a new thread. */
  private onExit() {
    if (this.onEnded) return this.onEnded();
    this.onNeeds({ pictures: [], sound: false });
    const error = 'The part of the engine that streams and records has failed';
    for (const info of this.running.values()) {
      this.tell({ report: 'output', info: { ...info, signal: 'stop', code: code.other, error } });
    }
    this.running.clear();
    this.lastFigures = noFigures;
    for (const readers of this.readers) Atomics.store(readers, 0, 0);
    this.readers.clear();
    this.thread = this.start();
    if (this.global) this.apply(this.global);
  }

  private say(message: ToOutputs) {
    this.thread.postMessage(message);
  }

  private onMessage(message: FromOutputs) {
    switch (message.say) {
      case 'report':
        return this.onReport(message.report);
      case 'ended':
        return this.onEnded?.();
      case 'figures':
        this.lastFigures = message.figures;
        return;
      case 'needs':
        return this.onNeeds(message.needs);
      default:
        message satisfies never;
    }
  }

  private onReport(report: Report) {
    if (report.report === 'output') {
      const { type, service, signal } = report.info;
      const name = `${type} ${service}`;
      if (signal === 'starting') this.running.set(name, report.info);
      if (signal === 'stop') this.running.delete(name);
    }
    this.tell(report);
  }

  private onNeeds(needs: Needs) {
    this.needs = needs;
    if (needs.sound) {
      this.stopListening ??= this.sound.listen(block => this.say({ say: 'sound', block }));
    } else {
      this.stopListening?.();
      this.stopListening = null;
    }
  }
}
