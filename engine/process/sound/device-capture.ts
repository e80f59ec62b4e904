import { type ChildProcess, spawn } from 'node:child_process';
import type { EngineTime, SoundSink } from 'engine/process/parts';
import { isDeepEqual } from 'util/deep-equal';
import { DeviceClock } from './device-clock';
import type { DeviceAccess } from './devices';
import { channels, sampleBytes } from './samples';
import { openServerStream } from './sound-server';

/** For a device that is listed and still fails. */
const retryMs = 1500;

/** Listens to one device for every input that uses it. While the device is away they are silent. */
export class DeviceCapture {
  private openSinks = new Map<() => SoundSink, SoundSink | null>();
  private running: { access: DeviceAccess; command: ChildProcess } | null = null;
  private retry: NodeJS.Timeout | undefined;

  constructor(
    private find: () => DeviceAccess | null,
    private delayMs = 0,
  ) {
    this.follow();
  }

  /**
   * The sink is opened with the first sound: an input without a device has none. The returned function
   * ends it with what was recorded until then.
   */
  add(open: () => SoundSink): (end: EngineTime) => void {
    this.openSinks.set(open, null);
    return end => {
      const sink = this.openSinks.get(open);
      sink?.flush(end);
      sink?.close();
      this.openSinks.delete(open);
    };
  }

  get isUsed() {
    return this.openSinks.size > 0;
  }

  /** Listens to what the user's choice stands for now. */
  follow() {
    const access = this.find();
    if (this.running && isDeepEqual(access, this.running.access)) return;
    this.close();
    if (access) this.start(access);
  }

  close() {
    clearTimeout(this.retry);
    this.running?.command.kill('SIGKILL');
    this.running = null;
    for (const [open, sink] of this.openSinks) {
      sink?.close();
      this.openSinks.set(open, null);
    }
  }

  private start(access: DeviceAccess) {
    const isCurrent = () => this.running?.command === command;
    const onEnd = () => {
      if (!isCurrent()) return;
      this.close();
      this.retry = setTimeout(() => this.follow(), retryMs);
    };
    const command =
      'source' in access
        ? openServerStream({
            direction: 'record',
            device: access.source,
            latencyMs: 20,
            onMoved: () => {
              // What it gave last may stem from another device.
              for (const sink of this.openSinks.values()) sink?.flush();
              onEnd();
            },
          })
        : decode(access.input);
    this.running = { access, command };
    command.on('error', onEnd).on('close', onEnd);

    const clock = new DeviceClock();
    let rest = Buffer.alloc(0);
    command.stdout.on('data', (chunk: Buffer) => {
      const bytes = Buffer.concat([rest, chunk]);
      const whole = bytes.length - (bytes.length % sampleBytes);
      rest = bytes.subarray(whole);
      if (whole === 0 || !isCurrent()) return;
      const samples = new Float32Array(new Uint8Array(bytes.subarray(0, whole)).buffer);
      this.write(samples, clock.timeOf(samples.length / channels, performance.now()));
    });
  }

  private write(samples: Float32Array, time: EngineTime) {
    for (const [open, known] of this.openSinks) {
      const sink = known ?? open();
      if (!known) this.openSinks.set(open, sink);
      sink.write(samples, time + this.delayMs);
    }
  }
}

const decode = (input: string[]) =>
  spawn(
    'ffmpeg',
    [
      ...['-hide_banner', '-loglevel', 'error', '-nostdin', ...input, '-map', '0:a:0'],
      ...['-ar', '48000', '-ac', '2', '-f', 'f32le', 'pipe:1'],
    ],
    { stdio: ['ignore', 'pipe', 'ignore'] },
  );
