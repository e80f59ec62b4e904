import { type ChildProcess, spawn } from 'node:child_process';
import type { Readable } from 'node:stream';
import type { Bitmap } from '../compositor/bitmap';
import { type Compositor, planarLength } from '../compositor/compositor';
import type { EngineTime, SoundSink } from '../parts';
import { FrameQueue } from './frame-queue';
import { type MovieOptions, movieCommand } from './movie-command';

/** Pictures that wait while nothing else is missing. */
const USUAL_FRAMES = 6;
/** Files hold sound and picture of one moment far apart: to get to one, some of the other must wait. */
const MOST_FRAMES = 60;
const MOST_FRAME_BYTES = 256 * 1024 * 1024;
const ENOUGH_SOUND_MS = 300;
const USUAL_SOUND_MS = 1500;
const MOST_SOUND_MS = 20_000;
/** Between the first picture and its sound. */
const HEAD_START_MS = 50;
/** A source that falls further behind goes on from where it is. */
const LATEST_MS = 400;
const LOOK_EVERY_MS = 50;
const BYTES_A_MS = 48 * 2 * 4;

/** One run of a media file: pictures when they are due, and sound a little ahead of them. */
export class Movie {
  /** Set when the last picture and sound have had their time. */
  ended = false;
  private readonly command: ChildProcess;
  private readonly frames: FrameQueue | null = null;
  private readonly bitmap: Bitmap | null = null;
  private readonly sound: Readable | null = null;
  private readonly timer = setInterval(() => this.look(), LOOK_EVERY_MS);
  private readonly mostFrames: number = USUAL_FRAMES;
  private takenFrames = 0;
  /** Address of a picture that is due and hasn't been asked for yet. */
  private newest: number | null = null;
  private soundBytes = 0;
  private earlySound: Buffer[] = [];
  private unevenBytes: Buffer = Buffer.alloc(0);
  /** When the first picture is due; null until there is one. */
  private start: EngineTime | null = null;
  private hasAll = false;

  constructor(
    private readonly compositor: Compositor,
    private readonly options: MovieOptions,
    private readonly sink: SoundSink | null,
    private readonly onEnd: (error: string | null) => void,
  ) {
    const { video, hasSound } = options.info;
    // First of all, since it fails when no memory is left.
    if (video) this.bitmap = compositor.createBitmap(video.width, video.height);
    this.command = spawn('ffmpeg', movieCommand(options), {
      stdio: ['ignore', 'pipe', 'pipe', 'pipe'],
    });
    const pictures = this.command.stdout!;
    if (video) {
      const { width, height, hasAlpha } = video;
      const length = hasAlpha ? width * height * 4 : planarLength(width, height);
      this.mostFrames = Math.min(MOST_FRAMES, Math.ceil(MOST_FRAME_BYTES / length));
      const { memory } = compositor;
      this.frames = new FrameQueue(memory, pictures, length, USUAL_FRAMES, () => this.onFrame());
    } else {
      pictures.resume();
    }
    const sound = this.command.stdio[3] as Readable;
    if (hasSound) {
      this.sound = sound;
      sound.on('data', (data: Buffer) => this.onSound(data));
    } else {
      sound.resume();
    }
    let complaint = '';
    this.command.stderr!.on('data', (data: Buffer) => {
      complaint = (complaint + data).slice(-2000);
    });
    this.command.on('error', error => this.finish(error.message));
    this.command.on('close', () => {
      this.hasAll = true;
      if (this.start === null) this.finish(complaint.trim().split('\n').at(-1) || 'It is empty');
    });
  }

  /** In seconds of the file, as far as it has been seen and heard. */
  get position(): number {
    const { from, speed } = this.options;
    const played = this.start === null ? 0 : Math.max(0, performance.now() - this.start);
    return from + (played / 1000) * speed;
  }

  picture(time: EngineTime): Bitmap | null {
    if (!this.frames || !this.bitmap || this.start === null) return null;
    this.advance(time);
    if (this.newest !== null) {
      if (this.options.info.video!.hasAlpha) this.compositor.premultiply(this.newest, this.bitmap);
      else this.compositor.unfold(this.newest, this.bitmap);
      this.frames.giveBack(this.newest);
      this.newest = null;
    }
    return this.bitmap;
  }

  close() {
    this.ended = true;
    clearInterval(this.timer);
    this.command.removeAllListeners();
    this.command.on('error', () => {});
    this.command.kill('SIGKILL');
    this.sound?.removeAllListeners('data');
    if (this.newest !== null) this.frames?.giveBack(this.newest);
    this.frames?.close();
    this.bitmap?.release();
    this.sink?.flush();
  }

  /** Lets go of the pictures whose time has passed, but for the last of them. */
  private advance(time: EngineTime) {
    const { frames, start } = this;
    if (!frames || start === null) return;
    const due = Math.max(1, Math.floor((time - start) / this.frameMs) + 1);
    while (frames.waiting > 0 && this.takenFrames < due) {
      if (this.newest !== null) frames.giveBack(this.newest);
      this.newest = frames.next();
      this.takenFrames++;
    }
  }

  private get frameMs(): number {
    return 1000 / this.options.info.video!.framesPerSecond;
  }

  private get soundEnd(): EngineTime {
    return (this.start ?? performance.now()) + this.soundBytes / BYTES_A_MS;
  }

  private onFrame() {
    const now = performance.now();
    if (this.start === null) this.begin(now);
    const late = now - (this.start! + (this.frames!.count - 1) * this.frameMs);
    if (late > LATEST_MS) this.start! += late;
  }

  private begin(now: EngineTime) {
    this.start = now + HEAD_START_MS;
    for (const data of this.earlySound.splice(0)) this.writeSound(data);
  }

  private onSound(data: Buffer) {
    if (this.start === null) {
      if (this.frames) {
        this.earlySound.push(data);
        return;
      }
      this.begin(performance.now());
    }
    this.writeSound(data);
    if (this.soundEnd - performance.now() > USUAL_SOUND_MS) this.balance();
  }

  private writeSound(data: Buffer) {
    const all = this.unevenBytes.length > 0 ? Buffer.concat([this.unevenBytes, data]) : data;
    const length = all.length - (all.length % 8);
    this.unevenBytes = all.subarray(length);
    const time = this.soundEnd;
    this.soundBytes += length;
    // The samples must begin at a multiple of their size.
    const samples = new Float32Array(length / 4);
    new Uint8Array(samples.buffer).set(all.subarray(0, length));
    this.sink?.write(samples, time);
  }

  private look() {
    if (this.start === null) return;
    // Also while nobody asks for pictures: the sound of a hidden file needs the command to go on.
    this.advance(performance.now());
    this.balance();
    if (!this.hasAll) return;
    const now = performance.now();
    const pictureEnd = this.frames ? this.start + this.frames.count * this.frameMs : 0;
    if (now >= pictureEnd && (!this.sound || now >= this.soundEnd)) this.finish(null);
  }

  /** Whichever of picture and sound is short lets the other one run ahead. */
  private balance() {
    const soundAhead = this.soundEnd - performance.now();
    const soundIsShort = this.sound !== null && !this.hasAll && soundAhead < ENOUGH_SOUND_MS;
    this.frames?.setLimit(soundIsShort ? this.mostFrames : USUAL_FRAMES);
    if (!this.sound) return;
    const pictureIsShort = this.frames !== null && !this.hasAll && this.frames.waiting === 0;
    const isEnough = soundAhead > (pictureIsShort ? MOST_SOUND_MS : USUAL_SOUND_MS);
    if (isEnough) this.sound.pause();
    else this.sound.resume();
  }

  private finish(error: string | null) {
    if (this.ended) return;
    this.ended = true;
    clearInterval(this.timer);
    this.onEnd(error);
  }
}
