import type { ChildProcess } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { startProgram, stopProgram } from 'util/programs';
import { PictureFile } from './picture-file';

/** So many lie there at once. Whoever reads one that has given way to a newer one still can. */
const files = 3;

const pipeline = (node: number, rate: number, folder: string) => [
  // Its number will do for a program outside a sandbox. When it goes, no camera may take its place.
  `pipewiresrc path=${node} do-timestamp=true stream-properties=properties,node.dont-reconnect=true,node.dont-fallback=true`,
  // Left out here, a picture costs nothing.
  `video/x-raw,max-framerate=${rate}/1`,
  'queue leaky=downstream max-size-buffers=2',
  'videoconvert',
  'video/x-raw,format=BGRx',
  `multifilesink post-messages=true max-files=${files} location=${join(folder, '%d')} async=false sync=false`,
];

interface PictureStreamEvents {
  /** Pictures can come from now on. */
  onConnected(): void;
  /** Whoever gets it closes it. */
  onPicture(picture: PictureFile): void;
  /** They have another size from now on, which only a new stream can read. */
  onStale(): void;
  onEnd(reason: string): void;
}

let count = 0;

/** Pictures of a screen or a window, by GStreamer. Each is a file. */
export class PictureStream {
  private readonly program: ChildProcess;
  private readonly folder: string;
  private size: { width: number; height: number } | null = null;
  private length = 0;
  private complaint = 'It has ended';
  private isClosed = false;

  constructor(
    node: number,
    readonly rate: number,
    parent: string,
    private readonly events: PictureStreamEvents,
  ) {
    this.folder = join(parent, String(++count));
    mkdirSync(this.folder, { mode: 0o700 });
    const command = ['-m', '-v', ...pipeline(node, rate, this.folder).join(' ! ').split(' ')];
    this.program = startProgram('gst-launch-1.0', command, { stdio: ['ignore', 'pipe', 'pipe'] });
    const { stdout, stderr } = this.program;
    createInterface(stdout!).on('line', line => !this.isClosed && this.read(line));
    createInterface(stderr!).on('line', line => {
      if (line.startsWith('ERROR')) this.complaint = line;
    });
    this.program.once('error', () => this.end());
    this.program.once('close', () => this.end());
  }

  close() {
    this.isClosed = true;
    void stopProgram(this.program, 'SIGKILL');
  }

  private end() {
    void rm(this.folder, { recursive: true, force: true });
    if (this.isClosed) return;
    this.close();
    this.events.onEnd(this.complaint);
  }

  /** What GStreamer tells: the size, and then the name of each file. */
  private read(line: string) {
    const [, width, height] =
      /GstMultiFileSink:\S+sink: caps = .*width=\(int\)(\d+), height=\(int\)(\d+)/.exec(line) ?? [];
    if (width) {
      this.size = { width: Number(width), height: Number(height) };
      this.length = 0;
      this.events.onConnected();
    }
    const [, path] = /GstMultiFileSink, filename=\(string\)([^,;]+)/.exec(line) ?? [];
    const picture = path && this.size && PictureFile.open(path, this.size);
    if (!picture) return;
    const isFirst = this.length === 0;
    this.length ||= picture.length;
    if (picture.isWhole && picture.length === this.length) return this.events.onPicture(picture);
    picture.close();
    if (!isFirst) return this.events.onStale();
    this.complaint = `Its pictures can't be read: ${line}`;
    this.end();
  }
}
