import { randomUUID } from 'node:crypto';
import { unlinkSync } from 'node:fs';
import { type FileHandle, open, statfs } from 'node:fs/promises';
import type { EngineTime } from 'engine/process/parts';
import type { Packet } from './packets';

const memoryFolder = '/dev/shm';
/** The browser of the pages needs that folder too. */
const leastFreeBytes = 2e9;
/** A smaller group isn't worth an open file. */
const leastBytes = 500_000;

/** Packets from one key frame to the next. */
export class PacketGroup {
  bytes = 0;
  private packets: Packet[] = [];
  private lengths: number[] = [];
  private file: FileHandle | null = null;
  private holders = 1;

  /** `time` is that of the key frame. */
  constructor(readonly time: EngineTime) {}

  add(packet: Packet) {
    this.packets.push(packet);
    this.lengths.push(packet.data.length);
    this.bytes += packet.data.length;
  }

  /**
   * Once the group is whole: moves its data to a file in memory. Whenever a program is started, the system goes
   * through all that a process has, and a gigabyte of its own would hold up every picture.
   */
  async moveOut() {
    if (this.bytes < leastBytes) return;
    const { bavail, bsize } = await statfs(memoryFolder);
    if (bavail * bsize < leastFreeBytes) return;
    const path = `${memoryFolder}/tarvo-${randomUUID()}`;
    const file = await open(path, 'wx+', 0o600);
    unlinkSync(path);
    const { bytesWritten } = await file
      .writev(this.packets.map(({ data }) => data))
      .catch(() => ({ bytesWritten: 0 }));
    // Where there is no room after all, it stays.
    if (bytesWritten < this.bytes || this.holders === 0) return file.close();
    this.file = file;
    const data = Buffer.alloc(0);
    this.packets = this.packets.map(packet => ({ ...packet, data }));
  }

  /** What it has by now can be read until the release. */
  hold() {
    this.holders++;
    const count = this.packets.length;
    return {
      read: async () => (await this.read()).slice(0, count),
      release: () => this.release(),
    };
  }

  release() {
    this.holders--;
    if (this.holders === 0) void this.file?.close();
  }

  private async read(): Promise<Packet[]> {
    const { file, packets, lengths } = this;
    if (!file) return packets;
    const bytes = Buffer.allocUnsafe(this.bytes);
    await file.read(bytes, 0, bytes.length, 0);
    let end = 0;
    return packets.map((packet, index) => {
      const start = end;
      end += lengths[index];
      return { ...packet, data: bytes.subarray(start, end) };
    });
  }
}
