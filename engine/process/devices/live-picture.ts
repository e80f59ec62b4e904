import { type ChildProcess, spawn } from 'node:child_process';
import type { Readable } from 'node:stream';
import type { Bitmap } from '../compositor/bitmap';
import { type Compositor, planarLength } from '../compositor/compositor';
import { FrameQueue } from '../media/frame-queue';

/** Stands before each picture. */
const FRAME_HEADER = 'FRAME\n'.length;
const LONGEST_HEADER = 4096;

/** What a camera or a screen shows now: always the newest picture, never a queue of old ones. */
export class LivePicture {
  private readonly command: ChildProcess;
  private frames: FrameQueue | null = null;
  private bitmap: Bitmap | null = null;
  private hasPicture = false;
  private header: Buffer = Buffer.alloc(0);

  constructor(
    private readonly compositor: Compositor,
    input: string[],
    private readonly onSize: (width: number, height: number) => void,
    onEnd: (reason: string) => void,
  ) {
    const colours = 'scale=out_color_matrix=bt709:out_range=tv';
    this.command = spawn(
      'ffmpeg',
      [
        ...['-v', 'error', '-nostdin', '-fflags', 'nobuffer', ...input],
        ...['-map', '0:v:0', '-vf', colours, '-pix_fmt', 'yuv420p'],
        // This form says how large the pictures are: nobody has to ask the device beforehand.
        ...['-fps_mode', 'passthrough', '-f', 'yuv4mpegpipe', 'pipe:1'],
      ],
      { stdio: ['ignore', 'pipe', 'pipe'] },
    );
    const output = this.command.stdout!;
    const readHeader = (data: Buffer) => {
      this.header = Buffer.concat([this.header, data]);
      const end = this.header.indexOf('\n');
      if (end < 0 && this.header.length < LONGEST_HEADER) return;
      output.off('data', readHeader);
      this.begin(output, this.header.toString('latin1', 0, end));
      output.emit('data', this.header.subarray(end + 1));
    };
    output.on('data', readHeader);
    let complaint = '';
    this.command.stderr!.on('data', (data: Buffer) => {
      complaint = (complaint + data).slice(-2000);
    });
    this.command.on('error', error => onEnd(error.message));
    this.command.on('close', () => onEnd(complaint.trim().split('\n').at(-1) || 'It has ended'));
  }

  picture(): Bitmap | null {
    const { frames, bitmap } = this;
    if (!frames || !bitmap) return null;
    let newest = frames.next();
    for (let later = frames.next(); later !== null; later = frames.next()) {
      frames.giveBack(newest!);
      newest = later;
    }
    if (newest !== null) {
      this.compositor.unfold(newest + FRAME_HEADER, bitmap);
      frames.giveBack(newest);
      this.hasPicture = true;
    }
    return this.hasPicture ? bitmap : null;
  }

  close() {
    this.command.removeAllListeners();
    this.command.on('error', () => {});
    this.command.stdout!.removeAllListeners('data');
    this.command.kill('SIGKILL');
    this.frames?.close();
    this.bitmap?.release();
    this.bitmap = null;
  }

  private begin(output: Readable, header: string) {
    const width = Number(/ W(\d+)/.exec(header)?.[1]);
    const height = Number(/ H(\d+)/.exec(header)?.[1]);
    this.bitmap = this.compositor.createBitmap(width, height);
    const length = FRAME_HEADER + planarLength(width, height);
    this.frames = new FrameQueue(this.compositor.memory, output, length, 2);
    this.onSize(width, height);
  }
}
