import { type ChildProcess, spawn } from 'node:child_process';
import type { Readable } from 'node:stream';
import { endingWithUs, endProcess } from 'test/helpers/processes';
import { toneLevel } from 'test/helpers/sound-server';

/** Pictures are kept this small. */
const side = 20;
const pictureBytes = side * side * 3;
const quarterSecond = 12_000;

/** Someone who watches a stream at the server, and forgets nothing. */
export class Viewer {
  private readonly player: ChildProcess;
  private readonly pictures: Buffer[] = [];
  private readonly sound: Buffer[] = [];

  constructor(address: string) {
    const command = [
      ...['ffmpeg', '-v', 'error', '-nostdin', '-analyzeduration', '500000', '-threads', '1'],
      ...['-i', address, '-map', '0:v', '-vf', `scale=${side}:${side}:flags=area`],
      ...['-pix_fmt', 'rgb24', '-fps_mode', 'passthrough', '-f', 'rawvideo', 'pipe:1'],
      ...['-map', '0:a', '-af', 'pan=mono|c0=c0', '-f', 'f32le', 'pipe:3'],
    ];
    this.player = spawn('setpriv', endingWithUs(...command), {
      stdio: ['ignore', 'pipe', 'ignore', 'pipe'],
    });
    this.player.stdout!.on('data', chunk => this.pictures.push(chunk));
    (this.player.stdio[3] as Readable).on('data', chunk => this.sound.push(chunk));
  }

  /** Red, green and blue in each picture so far, at a place that goes from 0 to 1. */
  colours(x: number, y: number): number[][] {
    const bytes = Buffer.concat(this.pictures);
    const place = (Math.floor(y * side) * side + Math.floor(x * side)) * 3;
    return Array.from({ length: Math.floor(bytes.length / pictureBytes) }, (_, index) => [
      ...bytes.subarray(index * pictureBytes + place).subarray(0, 3),
    ]);
  }

  /** Amplitude of a tone in each quarter of a second so far. */
  levels(frequency: number, fromQuarter = 0): number[] {
    const bytes = new Uint8Array(Buffer.concat(this.sound));
    const samples = new Float32Array(bytes.buffer, 0, Math.floor(bytes.length / 4));
    const quarters = Array.from(
      { length: Math.floor(samples.length / quarterSecond) },
      (_, index) => samples.subarray(index * quarterSecond, (index + 1) * quarterSecond),
    );
    return quarters.slice(fromQuarter).map(quarter => toneLevel(quarter, frequency));
  }

  /** In the last quarter of a second. */
  level(frequency: number): number {
    return this.levels(frequency, -1)[0];
  }

  leave() {
    // It waits for the server, and hears nothing gentler.
    const ended = endProcess(this.player);
    this.player.kill('SIGKILL');
    return ended;
  }
}
