import type { Socket } from 'node:net';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SendQueue } from './send-queue';
import { bytesInSystem } from './system-queue';

vi.mock('./system-queue');
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const bytesAStep = 10_000;

// Looks share their threads with all files: a slow disk holds them up.
test.each([
  { link: 'takes all', share: 1, room: 1e9, looksHang: false, seconds: 0 },
  { link: 'takes all', share: 1, room: 1e9, looksHang: true, seconds: 0 },
  { link: 'takes half', share: 0.5, room: 1e9, looksHang: false, seconds: 4 },
  { link: 'takes nothing', share: 0, room: 100_000, looksHang: true, seconds: 3 },
])(
  'after 4 s on a link that $link, data waits $seconds s (looks hang: $looksHang)',
  async ({ share, room, looksHang, seconds }) => {
    let held = 0;
    vi.mocked(bytesInSystem).mockImplementation(() =>
      looksHang ? new Promise(() => {}) : Promise.resolve(held),
    );
    const socket = {
      write(bytes: Buffer, done: () => void) {
        held += bytes.length;
        if (held <= room) done();
      },
    };
    const queue = new SendQueue(socket as unknown as Socket);
    for (let step = 0; step < 40; step++) {
      queue.write(Buffer.alloc(bytesAStep));
      held -= bytesAStep * share;
      await vi.advanceTimersByTimeAsync(100);
    }
    expect(queue.waitingMs / 1000).toBeCloseTo(seconds, 0);
  },
);
