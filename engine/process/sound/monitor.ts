import { channels, samplesPerMs } from './samples';
import { openServerStream } from './sound-server';

const retryMs = 1500;
/** Ends the stream to the device when nothing was monitored for so long. */
const idleMs = 2000;
/** Sound that waits for the device would be heard late for good: above the first limit it is left out, down to the second. */
const waitingMs = { most: 200, usual: 100 };
/** What has waited through so many reports, 50 ms apart, evens out nothing: it stems from the start or a hitch. */
const reportsOfStandingDelay = 20;

/** Plays monitored sound on one device. Nothing here waits: what the device doesn't take is left out. */
export class Monitor {
  sink: string | null = null;
  private player: Player | null = null;
  private failedAt = Number.NEGATIVE_INFINITY;
  private idle = setTimeout(() => this.stop(), idleMs).unref();

  /** Null while the chosen device is away. After a change of the devices a failed one is tried at once. */
  playOn(sink: string | null) {
    this.failedAt = Number.NEGATIVE_INFINITY;
    if (sink !== this.sink) this.stop();
    this.sink = sink;
  }

  write(block: Float32Array) {
    if (this.sink === null || performance.now() - this.failedAt < retryMs) return;
    this.player ??= this.start(this.sink);
    this.player.write(block);
    this.idle.refresh();
  }

  private start(sink: string) {
    const player: Player = new Player(sink, () => {
      if (this.player !== player) return;
      this.player = null;
      this.failedAt = performance.now();
    });
    return player;
  }

  private stop() {
    this.player?.stop();
    this.player = null;
  }
}

class Player {
  private command: ReturnType<typeof openServerStream>;
  private writtenMs = 0;
  /** Null until the stream plays. */
  private takenMs: number | null = null;
  private catchesUp = false;
  private waitsMs: number[] = [];
  private surplusMs = 0;

  constructor(device: string, onEnd: () => void) {
    const onProgress = (milliseconds: number) => {
      this.takenMs = milliseconds;
      if (this.waitsMs.push(this.writtenMs - milliseconds) < reportsOfStandingDelay) return;
      this.surplusMs = Math.min(...this.waitsMs.splice(0));
    };
    this.command = openServerStream({ direction: 'playback', device, latencyMs: 60, onProgress });
    this.command.on('error', onEnd).on('close', onEnd);
  }

  write(block: Float32Array) {
    const { stdin } = this.command;
    const waiting = this.writtenMs - (this.takenMs ?? this.writtenMs);
    this.catchesUp = waiting > (this.catchesUp ? waitingMs.usual : waitingMs.most);
    const lengthMs = block.length / channels / samplesPerMs;
    if (this.catchesUp || stdin.writableNeedDrain || this.surplusMs >= lengthMs) {
      this.surplusMs -= lengthMs;
      return;
    }
    stdin.write(new Uint8Array(block.buffer, block.byteOffset, block.byteLength));
    this.writtenMs += lengthMs;
  }

  stop() {
    this.command.kill('SIGKILL');
  }
}
