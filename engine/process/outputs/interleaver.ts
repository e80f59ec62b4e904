import type { Packet } from './packets';

/** Joins the packets of several encoders, which don't all take the same time, by decode time. */
export class Interleaver {
  private queues: Packet[][];
  private open: Set<number>;

  constructor(
    inputs: number,
    private onPacket: (packet: Packet) => void,
    private onEnd: () => void,
  ) {
    this.queues = Array.from({ length: inputs }, () => []);
    this.open = new Set(this.queues.keys());
  }

  push(input: number, packet: Packet) {
    this.queues[input].push(packet);
    this.drain();
  }

  end(input: number) {
    if (!this.open.delete(input)) return;
    this.drain();
    if (this.open.size === 0) this.onEnd();
  }

  private drain() {
    for (;;) {
      let next: Packet[] | null = null;
      for (const [input, queue] of this.queues.entries()) {
        if (queue.length === 0) {
          // something earlier may still come from there
          if (this.open.has(input)) return;
        } else if (!next || queue[0].decodeTime < next[0].decodeTime) next = queue;
      }
      if (!next) return;
      this.onPacket(next.shift()!);
    }
  }
}
