import { type ChildProcessByStdio, spawn } from 'node:child_process';
import type { Readable, Writable } from 'node:stream';
import type { CameraDevice } from 'engine/protocol';
import type { LentPicture } from './lent-picture';
import { scaleFilters } from './scale-filters';
import { code, reasonOfEnd, type Signal } from './signals';

/** A camera shows the present: pictures that the device is late for are left out. */
const mostWaitingPictures = 3;

const formats: Record<CameraDevice['kind'], string[]> = {
  loopback: ['-f', 'v4l2'],
  file: ['-y', '-flush_packets', '1', '-f', 'yuv4mpegpipe'],
};

interface Feeder {
  command: ChildProcessByStdio<Writable, null, Readable>;
  /** Of the pictures that it takes. */
  size: string;
  waiting: number;
}

/** Feeds the device that other programs open as a camera. Only one command can have it at a time. */
export class VirtualCamera {
  private device: CameraDevice | null = null;
  private feeder: Feeder | null = null;
  /** Programs that have opened the camera can't follow a change of its size. */
  private outputSize: { width: number; height: number } | null = null;

  constructor(private signal: Signal) {}

  /** Null stops it. */
  runOn(device: CameraDevice | null) {
    if (device?.path === this.device?.path) return;
    this.device = device;
    this.outputSize = null;
    this.feeder?.command.kill('SIGKILL');
    this.signal(device ? 'starting' : 'stop');
  }

  writePicture(picture: LentPicture) {
    if (!this.device) return;
    this.feeder ??= this.feed(this.device, picture);
    const { feeder } = this;
    if (feeder.size !== sizeOf(picture)) feeder.command.kill('SIGKILL');
    if (feeder.command.killed || feeder.waiting >= mostWaitingPictures) return;
    const release = picture.hold();
    feeder.waiting++;
    feeder.command.stdin.write(picture.i420, () => {
      feeder.waiting--;
      release();
    });
  }

  private feed(device: CameraDevice, picture: LentPicture): Feeder {
    const { fpsNum, fpsDen, outputWidth, outputHeight } = picture.context.video;
    if (!this.outputSize) this.signal('start');
    this.outputSize ??= { width: outputWidth & ~1, height: outputHeight & ~1 };
    const scaled = scaleFilters(picture, this.outputSize, 'flags=bilinear');
    const size = sizeOf(picture);
    const command = spawn(
      'ffmpeg',
      [
        ...['-hide_banner', '-loglevel', 'error', '-nostdin', '-f', 'rawvideo', '-pixel_format'],
        ...['yuv420p', '-video_size', size, '-framerate', `${fpsNum}/${fpsDen}`, '-i', 'pipe:0'],
        // Whoever reads a camera takes its colours for those of BT.601.
        ...['-vf', `${scaled.join()},colormatrix=bt709:bt601`],
        ...[...formats[device.kind], device.path],
      ],
      { stdio: ['pipe', 'ignore', 'pipe'] },
    );
    let errors = '';
    command.stdin.on('error', () => {});
    command.stderr.on('data', chunk => {
      errors = (errors + chunk).slice(-1000);
    });
    command.on('error', ({ message }) => {
      errors = message;
    });
    command.on('close', (exitCode, signal) => {
      this.feeder = null;
      if (command.killed) return;
      this.device = null;
      const error = `Feeding the device failed: ${reasonOfEnd(errors, exitCode, signal)}`;
      this.signal('stop', { code: code.other, error });
    });
    return { command, size, waiting: 0 };
  }
}

const sizeOf = ({ width, height }: LentPicture) => `${width}x${height}`;
