import { Portal } from 'util/desktop/portal';
import { SessionBus } from 'util/desktop/session-bus';
import { isWaylandSession } from 'util/desktop/wayland';
import { XServer } from 'util/desktop/x-server';

const resetMilliseconds = 30_000;
const reset = 0;

const reason = 'On air or recording';
/** Of what the portal can hold off. */
const suspension = 4;
const idleness = 8;

/**
 * Keeps the computer from going dark, from locking and from going to sleep. All of it ends with
 * connections of its own, so not even a crash leaves anything switched off.
 */
export class DisplaySleepBlocker {
  private release: Promise<() => void> | null = null;

  constructor(
    private readonly display: string | undefined,
    private readonly log: (message: string) => void,
  ) {}

  async setBlocking(isBlocking: boolean) {
    if (isBlocking) {
      this.release ??= this.block();
      await this.release;
      return;
    }
    const { release } = this;
    this.release = null;
    (await release)?.();
  }

  private async block() {
    // A desktop may be slow to answer.
    const bus = askDesktop();
    const client = this.display && (await this.suspendSaver(this.display));
    // Desktops that don't listen to the bus go by the time since the last key.
    const timer = client && setInterval(() => client.ForceScreenSaver(reset), resetMilliseconds);
    return () => {
      void bus.then(connection => connection?.close());
      if (!client) return;
      clearInterval(timer || undefined);
      client.close();
    };
  }

  /** The X server's own, and its power saving. */
  private async suspendSaver(display: string) {
    try {
      const server = await XServer.connect(display, this.log);
      (await server.extension('screen-saver')).Suspend(true);
      return server.client;
    } catch (error) {
      this.log(`The display can't be kept awake: ${error}`);
      return null;
    }
  }
}

/** It keeps the display awake for as long as the connection lasts. Null where there is no session bus. */
async function askDesktop(): Promise<SessionBus | null> {
  const bus = await SessionBus.open().catch(() => null);
  if (!bus) return null;
  const asked = isWaylandSession()
    ? askPortal(bus).catch(() => askScreenSaver(bus))
    : askScreenSaver(bus);
  // Not every desktop has one of them.
  asked.catch(() => {});
  return bus;
}

const askPortal = (bus: SessionBus) =>
  new Portal(bus, 'Inhibit').call('Inhibit', 'su', ['', suspension | idleness], {
    reason: ['s', reason],
  });

function askScreenSaver(bus: SessionBus) {
  const name = 'org.freedesktop.ScreenSaver';
  const place = { path: '/org/freedesktop/ScreenSaver', interface: name, member: 'Inhibit' };
  return bus.call(name, place, 'ss', 'Quillmarch Rirevur', reason);
}
