import { type ChildProcess, spawn } from 'node:child_process';
import type { EngineTime, SoundSink } from 'engine/process/parts';
import type { AudioDevices, DeviceKind } from './devices';
import { channels, sampleBytes, samplesPerMs } from './samples';

const retryMs = 5000;

/**
 * Tells when samples were recorded. They arrive unevenly, but never too early: the quickest ones show
 * the device's clock, and the count of samples tells the time from there.
 */
export class DeviceClock {
  private count = 0;
  private start = Number.POSITIVE_INFINITY;
  private lastArrival = 0;

  timeOf(length: number, arrival: EngineTime): EngineTime {
    const countedMs = this.count / samplesPerMs;
    this.count += length;
    const earliest = arrival - this.count / samplesPerMs;
    // allows for a device that runs a little slow
    const slack = (arrival - this.lastArrival) * slowestDevice;
    this.lastArrival = arrival;
    this.start = Math.min(earliest, this.start + slack);
    return this.start + countedMs;
  }
}

const slowestDevice = 0.0005;

/** Listens to one device for every input that uses it, and comes back when it was unplugged. */
export class DeviceCapture {
  private openSinks = new Map<() => SoundSink, SoundSink | null>();
  private process: ChildProcess | null = null;
  private retry: NodeJS.Timeout | undefined;
  private closed = false;

  constructor(
    private devices: AudioDevices,
    private id: string,
    private kind: DeviceKind,
  ) {
    void this.start();
  }

  /** The sink is opened with the first sound: an input without a device has none. */
  add(open: () => SoundSink): () => void {
    this.openSinks.set(open, null);
    return () => {
      this.openSinks.get(open)?.close();
      this.openSinks.delete(open);
    };
  }

  get isUsed() {
    return this.openSinks.size > 0;
  }

  close() {
    this.closed = true;
    clearTimeout(this.retry);
    this.process?.kill('SIGKILL');
  }

  private async start() {
    const source = await this.devices.find(this.id, this.kind);
    if (this.closed) return;
    if (!source) return this.startAgain();

    const process = spawn(
      'ffmpeg',
      [
        ...['-hide_banner', '-loglevel', 'error', '-nostdin', ...source, '-map', '0:a:0'],
        // the device's clock follows the system's
        ...['-af', 'aresample=48000:async=1000', '-ac', '2', '-f', 'f32le', 'pipe:1'],
      ],
      { stdio: ['ignore', 'pipe', 'ignore'] },
    );
    this.process = process;
    const clock = new DeviceClock();
    let rest = Buffer.alloc(0);
    process.stdout.on('data', (chunk: Buffer) => {
      const bytes = Buffer.concat([rest, chunk]);
      const whole = bytes.length - (bytes.length % sampleBytes);
      rest = bytes.subarray(whole);
      if (whole === 0) return;
      const samples = new Float32Array(new Uint8Array(bytes.subarray(0, whole)).buffer);
      this.write(samples, clock.timeOf(samples.length / channels, performance.now()));
    });
    process.on('error', () => {});
    process.on('close', () => {
      for (const [open, sink] of this.openSinks) {
        sink?.close();
        this.openSinks.set(open, null);
      }
      this.startAgain();
    });
  }

  private startAgain() {
    if (!this.closed) this.retry = setTimeout(() => void this.start(), retryMs);
  }

  private write(samples: Float32Array, time: EngineTime) {
    for (const [open, known] of this.openSinks) {
      const sink = known ?? open();
      if (!known) this.openSinks.set(open, sink);
      sink.write(samples, time);
    }
  }
}
