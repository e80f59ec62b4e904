import { type ChildProcess, execFile, spawn } from 'node:child_process';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { endingWithUs, endProcess } from 'test/helpers/processes';
import { sleep } from 'util/time';

interface Node {
  id: number;
  info?: { props?: Record<string, unknown> };
}

/** A PipeWire of its own, to which films are given as a desktop gives its screens. */
export class PlayedScreens {
  private readonly programs: ChildProcess[] = [];

  private constructor(
    private readonly folder: string,
    private readonly bus: NodeJS.ProcessEnv,
  ) {}

  /** Gets the environment of a session bus, without which PipeWire connects nothing. */
  static async start(bus: NodeJS.ProcessEnv): Promise<PlayedScreens> {
    const screens = new PlayedScreens(await mkdtemp(join(tmpdir(), 'played-screens-')), bus);
    screens.run('pipewire');
    await screens.findNode(() => true);
    screens.run('wireplumber');
    return screens;
  }

  /** To be added to the environment of what shall use it. */
  get environment() {
    return { PIPEWIRE_RUNTIME_DIR: this.folder };
  }

  /** Sixty pictures a second of that colour. Gives the number of its node. */
  async add(colour: number, width = 320, height = 180): Promise<number> {
    const name = `screen-${this.programs.length}`;
    const film = [
      `videotestsrc is-live=true pattern=solid-color foreground-color=${0xff000000 + colour}`,
      `video/x-raw,format=BGRx,width=${width},height=${height},framerate=60/1`,
      `pipewiresink mode=provide stream-properties=props,media.class=Video/Source,node.name=${name}`,
    ];
    this.run('gst-launch-1.0', ...film.join(' ! ').split(' '));
    return this.findNode(({ info }) => info?.props?.['node.name'] === name);
  }

  async stop() {
    await Promise.all(this.programs.map(endProcess));
    await rm(this.folder, { recursive: true, force: true, maxRetries: 5 });
  }

  private get ownEnvironment() {
    // It also looks for settings, and remembers devices.
    return { PATH: process.env.PATH, HOME: this.folder, ...this.bus, ...this.environment };
  }

  private run(...command: string[]) {
    const options = { env: this.ownEnvironment, stdio: 'ignore' } as const;
    this.programs.push(spawn('setpriv', endingWithUs(...command), options));
  }

  private async findNode(isWanted: (node: Node) => boolean): Promise<number> {
    for (let attempt = 0; attempt < 500; attempt++) {
      const dump = promisify(execFile)('pw-dump', { env: this.ownEnvironment });
      const { stdout } = await dump.catch(() => ({ stdout: '' }));
      const found = (JSON.parse(stdout || '[]') as Node[]).find(isWanted);
      if (found) return found.id;
      await sleep(20);
    }
    throw new Error('PipeWire did not start');
  }
}
