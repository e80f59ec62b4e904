import { XServer } from 'util/desktop/x-server';
import { callWhileConnected } from './session-bus';

const resetMilliseconds = 30_000;
const reset = 0;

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
    const leaveBus = callWhileConnected({
      destination: 'org.freedesktop.ScreenSaver',
      path: '/org/freedesktop/ScreenSaver',
      member: 'Inhibit',
      args: ['Quillmarch Rirevur', 'On air or recording'],
    });
    const client = this.display && (await this.suspendSaver(this.display));
    // Desktops that don't listen to the bus go by the time since the last key.
    const timer = client && setInterval(() => client.ForceScreenSaver(reset), resetMilliseconds);
    return () => {
      leaveBus();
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
