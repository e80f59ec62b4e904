import type { TouchBarItem, TouchBarLook } from 'shell/client/touch-bar';
import { TouchBars } from 'shell/touch-bars';

interface Worker {
  sent: [channel: string, ...args: unknown[]][];
  receive(channel: string, ...args: unknown[]): void;
}

/** Plays a system with a Touch Bar, at the other end of a test's worker. */
export function playTouchBar(worker: Worker) {
  const bars = new TouchBars((id, value) => worker.receive('touch-bar-input', id, value));
  /** Items that it gave earlier are up to date afterwards. */
  function read(windowId = 'main') {
    for (const [channel, id, data] of worker.sent.splice(0)) {
      if (channel === 'touch-bar-set')
        bars.set(id as string, structuredClone(data) as TouchBarItem[]);
      if (channel === 'touch-bar-change') bars.change(id as string, data as TouchBarLook);
    }
    return bars.read(windowId);
  }
  function touch(item: TouchBarItem, value?: number) {
    bars.touch(item.id, value);
    read();
  }
  return { read, touch };
}
