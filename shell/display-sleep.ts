import { XServer } from 'util/desktop/x-server';

/**
 * Suspends the X server's screen saver and power saving, on a connection of its own. The server
 * resumes both when that ends, so not even a crash leaves them switched off.
 */
export class DisplaySleepBlocker {
  private connection: Promise<XServer | null> | null = null;

  constructor(
    private readonly display: string | undefined,
    private readonly log: (message: string) => void,
  ) {}

  async setBlocking(isBlocking: boolean) {
    if (isBlocking) {
      this.connection ??= this.suspend();
      await this.connection;
      return;
    }
    const { connection } = this;
    this.connection = null;
    (await connection)?.client.close();
  }

  private async suspend() {
    if (!this.display) return null;
    let server: XServer | null = null;
    try {
      server = await XServer.connect(this.display, this.log);
      (await server.extension('screen-saver')).Suspend(true);
    } catch (error) {
      this.log(`The display can't be kept awake: ${error}`);
    }
    return server;
  }
}
