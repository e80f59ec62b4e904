import { type Callback, throttle } from 'util/time';
import { finishBeforeLoading } from 'views/hooks/use-loading';

const pause = 500;

/** When a waiting save may leave. */
export type Pace = (send: () => void) => Callback<[wait?: number]>;

export const atOnceThenEveryPause: Pace = send => throttle(pause, send);
export const afterPause: Pace = send => {
  let timer: ReturnType<typeof setTimeout> | undefined;
  return (wait = pause) => {
    clearTimeout(timer);
    timer = setTimeout(send, wait);
  };
};

/** Of all queues of this page: the saves of a closed editor arrive before the next one loads. */
let lastSave: Promise<void> = Promise.resolve();

/** Sends whole settings, one request after another. Newer ones take the place of those that wait. */
export class SaveQueue<Settings> {
  private waiting: { settings: Settings; sent: (() => void)[] } | null = null;
  private readonly schedule: ReturnType<Pace>;

  /** `send` must not reject. */
  constructor(
    private readonly send: (settings: Settings) => Promise<void>,
    pace: Pace,
  ) {
    this.schedule = pace(() => void this.flush());
  }

  /** Settled when these settings, or newer ones, have been answered. */
  add(settings: Settings, wait?: number): Promise<void> {
    return new Promise(resolve => {
      this.waiting = { settings, sent: [...(this.waiting?.sent ?? []), resolve] };
      this.schedule(wait);
    });
  }

  /** What waits is never sent. */
  drop() {
    for (const resolve of this.waiting?.sent ?? []) resolve();
    this.waiting = null;
  }

  /** Ends the pause. Settled when nothing that was added before is under way any more. */
  flush(): Promise<void> {
    if (!this.waiting) return lastSave;
    lastSave = lastSave.then(async () => {
      const { waiting } = this;
      if (!waiting) return;
      this.waiting = null;
      await this.send(waiting.settings);
      for (const resolve of waiting.sent) resolve();
    });
    finishBeforeLoading(lastSave);
    return lastSave;
  }
}
