import type { Socket } from 'node:net';
import { bytesInSystem } from './system-queue';

/** A socket only tells when the system has all of a write: small ones show a slow link moving. */
const sliceBytes = 16_384;
/** Each look costs the system some milliseconds. */
const lookEveryMs = 400;
/** Data that has waited so long has kept the link busy, and so shows how fast it is. */
const busyMs = 1000;

interface Sent {
  time: number;
  /** Counted from the first byte of the connection. */
  end: number;
  takenBefore: number;
}

/** What goes to a server, followed until the server has taken it: the system alone can hold many seconds. */
export class SendQueue {
  takenBytes = 0;
  private slices: Buffer[] = [];
  private waiting: Sent[] = [];
  private queuedBytes = 0;
  private handedBytes = 0;
  private isWriting = false;
  /** Up to this time it is known what the server took. */
  private lookedAt = 0;

  constructor(
    private socket: Socket,
    private onTaken = () => {},
  ) {
    void this.look();
  }

  /** How long what is sent now will wait. A look that is late says nothing against the link. */
  get waitingMs() {
    return Math.max(this.waitingAtLastLook, this.refusedBySystemMs);
  }

  private get waitingAtLastLook() {
    const [oldest] = this.waiting;
    if (!oldest) return 0;
    const age = this.lookedAt - oldest.time;
    if (age < busyMs) return age;
    const bytesPerMs = (this.takenBytes - oldest.takenBefore) / age;
    return (this.queuedBytes - this.takenBytes) / bytesPerMs;
  }

  private get refusedBySystemMs() {
    const oldest = this.waiting.find(({ end }) => end > this.handedBytes);
    return oldest ? performance.now() - oldest.time : 0;
  }

  write(bytes: Buffer) {
    this.queuedBytes += bytes.length;
    const { queuedBytes, takenBytes } = this;
    this.waiting.push({ time: performance.now(), end: queuedBytes, takenBefore: takenBytes });
    for (let at = 0; at < bytes.length; at += sliceBytes) {
      this.slices.push(bytes.subarray(at, at + sliceBytes));
    }
    this.writeNext();
  }

  /** Closes our side of the connection behind all that waits. */
  end() {
    this.socket.end(Buffer.concat(this.slices.splice(0)));
  }

  private writeNext() {
    const slice = this.isWriting ? undefined : this.slices.shift();
    if (!slice) return;
    this.isWriting = true;
    this.socket.write(slice, error => {
      if (error) return;
      this.isWriting = false;
      this.handedBytes += slice.length;
      this.writeNext();
    });
  }

  private async look() {
    const time = performance.now();
    const taken = this.handedBytes - (await bytesInSystem(this.socket));
    if (this.socket.destroyed) return;
    this.lookedAt = time;
    if (taken > this.takenBytes) {
      this.takenBytes = taken;
      this.onTaken();
      while (this.waiting.length > 0 && this.waiting[0].end <= taken) this.waiting.shift();
    }
    setTimeout(() => void this.look(), lookEveryMs).unref();
  }
}
