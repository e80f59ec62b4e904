import type { EngineTime, MixedBlock, OutputFigures, Tell } from 'engine/process/parts';
import type { Change, OutputStart, StreamName } from 'engine/protocol';
import { type Disk, realDisk } from './disk-watch';
import { Encoders } from './encoders';
import type { LentPicture } from './lent-picture';
import { Recording } from './recording';
import { ReplayBuffer } from './replay-buffer';
import { defaultLimits, type PublisherLimits } from './rtmp/publisher';
import { signalsOf } from './signals';
import { Stream } from './stream';
import type { Needs } from './thread-messages';
import { VirtualCamera } from './virtual-camera';

type OutputName = StreamName | 'recording' | 'replay-buffer';

interface RunningOutput {
  readonly ended: Promise<void>;
  /** With what came until then. */
  stop(until: EngineTime, force: boolean): void;
}

/** What the tests of rare failures replace. */
export interface Surroundings {
  limits: PublisherLimits;
  disk: Disk;
}

/** Streams, the recording and the replay buffer: one at a time of each name. */
export class EngineOutputs {
  private encoders: Encoders;
  private camera: VirtualCamera;
  private running = new Map<OutputName, RunningOutput>();
  private bandwidth = new Bandwidth();
  private warn = (message: string) => this.tell({ report: 'log', level: 'warn', message });

  constructor(
    private tell: Tell,
    onNeeds: (needs: Needs) => void,
    private surroundings: Surroundings = { limits: defaultLimits, disk: realDisk },
  ) {
    this.encoders = new Encoders(onNeeds, this.warn);
    this.camera = new VirtualCamera(signalsOf(tell, { type: 'virtual-camera' }));
  }

  get isRunning() {
    return this.running.size > 0;
  }

  /** The change was made at that time. */
  apply(change: Change, time: EngineTime = performance.now()) {
    switch (change.op) {
      case 'put-global':
        this.encoders.renderApart(change.state.multipleRendering);
        break;
      case 'put-camera':
        this.camera.runOn(change.state?.device ?? null);
        break;
      case 'start-output':
        this.start(change.start);
        break;
      case 'stop-output': {
        const name = change.output === 'stream' ? change.stream : change.output;
        this.running.get(name)?.stop(time, change.force);
        break;
      }
      case 'split-recording':
        this.recording?.split();
        break;
      case 'save-replay':
        this.replayBuffer?.save();
        break;
    }
  }

  onPicture(picture: LentPicture) {
    if (picture.mode === 'camera') this.camera.writePicture(picture);
    else this.encoders.writePicture(picture);
  }

  onSound(block: MixedBlock) {
    this.encoders.writeSound(block);
  }

  figures(): OutputFigures {
    const streams = [...this.running.values()].filter(output => output instanceof Stream);
    const counters = streams.map(stream => stream.counters);
    const sum = (name: 'bytes' | 'sent' | 'dropped') =>
      counters.reduce((total, counter) => total + counter[name], 0);
    const dropped = sum('dropped');
    const pictures = sum('sent') + dropped;
    return {
      droppedFrames: dropped,
      droppedPercentage: pictures > 0 ? (dropped / pictures) * 100 : 0,
      bandwidth: this.bandwidth.measure(sum('bytes')),
      encodedFrames: this.encoders.encodedFrames,
      skippedFrames: this.encoders.skippedFrames,
    };
  }

  private get recording() {
    return this.running.get('recording') as Recording | undefined;
  }

  private get replayBuffer() {
    return this.running.get('replay-buffer') as ReplayBuffer | undefined;
  }

  async end() {
    this.camera.runOn(null);
    for (const output of this.running.values()) output.stop(performance.now(), false);
    await Promise.all([...this.running.values()].map(output => output.ended));
  }

  private start(request: OutputStart) {
    const name = request.output === 'stream' ? request.stream : request.output;
    // The binding starts none again before it has read that it stopped.
    if (this.running.has(name)) return;
    const output = this.create(request);
    this.running.set(name, output);
    void output.ended.then(() => this.running.delete(name));
  }

  private create(request: OutputStart): RunningOutput {
    const { tell, encoders, surroundings } = this;
    switch (request.output) {
      case 'stream': {
        const service = request.stream === 'vertical' ? 'vertical' : 'default';
        const signal = signalsOf(tell, { type: 'streaming', service });
        return new Stream(request, encoders, signal, this.warn, surroundings.limits);
      }
      case 'recording': {
        const signal = signalsOf(tell, { type: 'recording' });
        return new Recording(request, encoders, signal, tell, surroundings.disk);
      }
      case 'replay-buffer': {
        const signal = signalsOf(tell, { type: 'replay-buffer' });
        return new ReplayBuffer(request, encoders, signal, this.warn, surroundings.disk);
      }
      default:
        return request satisfies never;
    }
  }
}

/** What a server has taken is only known in steps; over this time they even out. */
const bandwidthOverMs = 3000;

/** Kilobits a second over the last readings. */
class Bandwidth {
  private readings: { bytes: number; time: number }[] = [];

  measure(bytes: number): number {
    const time = performance.now();
    const hasEnded = bytes < (this.readings.at(-1)?.bytes ?? 0);
    this.readings = this.readings.filter(
      reading => !hasEnded && time - reading.time < bandwidthOverMs,
    );
    const [first] = this.readings;
    this.readings.push({ bytes, time });
    return first && bytes > first.bytes ? ((bytes - first.bytes) * 8) / (time - first.time) : 0;
  }
}
