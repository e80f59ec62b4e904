/** Runs the outputs on test pictures and sound, and keeps what they report. */
import type { Change, OutputSignalInfo } from 'engine/protocol';
import { vi } from 'vitest';
import { realDisk } from './disk-watch';
import { EngineOutputs, type Surroundings } from './engine-outputs';
import { defaultLimits } from './rtmp/publisher';
import { type Canvas, TestSignal, testCanvas } from './signal.fixture';
import type { Needs } from './thread-messages';

const patienceMs = 30_000;

type Kind = 'default' | 'vertical' | 'recording' | 'replay-buffer';

interface Signalled {
  kind: Kind;
  info: OutputSignalInfo;
  at: number;
  file?: string;
}

export class TestStudio {
  readonly signals: Signalled[] = [];
  readonly log: string[] = [];
  /** Those that the binding announces when the recording doesn't. */
  readonly openRecordings = new Set<string>();
  readonly signal: TestSignal;
  readonly outputs: EngineOutputs;

  constructor(canvases: Canvas[] = [testCanvas], surroundings: Partial<Surroundings> = {}) {
    let needs: Needs = { pictures: [], sound: false };
    this.outputs = new EngineOutputs(
      report => {
        if (report.report === 'log') this.log.push(report.message);
        if (report.report === 'recording-file-opened') this.openRecordings.add(report.file);
        if (report.report === 'recording-files-closed') this.openRecordings.clear();
        if (report.report !== 'output') return;
        const { info, file } = report;
        const kind = (info.service ?? info.type) as Kind;
        this.signals.push({ kind, info, file, at: performance.now() });
      },
      changed => {
        needs = changed;
      },
      { limits: defaultLimits, disk: realDisk, ...surroundings },
    );
    this.signal = new TestSignal(canvases, {
      wants: canvas => needs.pictures.some(({ contextId }) => contextId === canvas),
      // every picture is painted anew, so there is nothing to give back
      onPicture: picture => this.outputs.onPicture({ ...picture, hold: () => () => {} }),
      onSound: block => needs.sound && this.outputs.onSound(block),
    });
  }

  apply(...changes: Change[]) {
    for (const change of changes) this.outputs.apply(change);
  }

  /** What one output has signalled, as "stop" or, after a failure, "stop -5". */
  of(kind: Kind) {
    return this.signals
      .filter(signalled => signalled.kind === kind)
      .map(({ info }) => (info.code === 0 ? info.signal : `${info.signal} ${info.code}`));
  }

  /** Waits until an output has signalled that, as often as `count` says. */
  async until(kind: Kind, signal: string, count = 1): Promise<Signalled> {
    const find = () =>
      this.signals.filter(({ kind: other, info }) => other === kind && info.signal === signal);
    const came = () => find().length >= count;
    await vi.waitUntil(came, { timeout: patienceMs, interval: 5 }).catch(() => {
      const instead = JSON.stringify([...this.signals, ...this.log], null, 2);
      throw new Error(`The ${kind} has not signalled ${signal} ${count} times: ${instead}`);
    });
    return find()[count - 1];
  }

  /** Waits until the encoder has taken the pictures of so many more seconds: a busy machine needs longer. */
  async encodes(seconds: number, { contextId, frameRate } = testCanvas) {
    const { encodedFrames } = this.outputs.figures();
    const taken = () => encodedFrames.get(contextId) ?? 0;
    const goal = taken() + seconds * frameRate;
    await vi.waitUntil(() => taken() >= goal, patienceMs);
  }

  /** Pictures that the encoders could not take: on a busy machine even a test has some. */
  get skippedPictures() {
    return [...this.outputs.figures().skippedFrames.values()].reduce(
      (sum, count) => sum + count,
      0,
    );
  }

  files(kind: Kind) {
    return this.signals.flatMap(signalled =>
      signalled.kind === kind && signalled.file ? [signalled.file] : [],
    );
  }

  async close() {
    await this.outputs.end();
    this.signal.close();
  }
}
