import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import net from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { findFreePort } from 'test/helpers/free-port';
import { endingWithUs } from 'test/helpers/processes';
import { sleep } from 'util/time';

const answers = (port: number) =>
  new Promise<boolean>(resolve => {
    const socket = net.connect(port, '127.0.0.1');
    socket.on('connect', () => resolve(true)).on('error', () => resolve(false));
    socket.on('connect', () => socket.destroy());
  });

/** Further applications, which record whom the server at `gate` admits. */
interface Guarded {
  applications: string[];
  gate: string;
}

/**
 * A real RTMP server on a free port of this machine. It records what is published to "live" and
 * refuses everyone who publishes to "closed".
 */
export class RtmpServer {
  private process: ChildProcess | null = null;

  private constructor(
    readonly port: number,
    readonly folder: string,
  ) {}

  static async start(guarded?: Guarded): Promise<RtmpServer> {
    const folder = await mkdtemp(path.join(tmpdir(), 'rtmp-server-'));
    const server = new RtmpServer(await findFreePort(), folder);
    await writeFile(path.join(folder, 'nginx.conf'), configuration(server.port, folder, guarded));
    await server.run();
    return server;
  }

  get address() {
    return `rtmp://127.0.0.1:${this.port}/live`;
  }

  get closedAddress() {
    return `rtmp://127.0.0.1:${this.port}/closed`;
  }

  /** Starts it again after `kill`, on the same port. */
  async run() {
    const { folder } = this;
    const files = ['-e', path.join(folder, 'error.log'), '-c', path.join(folder, 'nginx.conf')];
    const command = endingWithUs('/usr/sbin/nginx', '-p', folder, ...files);
    const running = spawn('setpriv', command, { stdio: 'ignore' });
    this.process = running;
    for (let attempt = 0; !(await answers(this.port)); attempt++) {
      if (attempt > 500 || running.exitCode !== null)
        throw new Error('The RTMP server fails to start');
      await sleep(20);
    }
  }

  /** Gone at once, in the middle of everything. */
  async kill() {
    const running = this.process;
    this.process = null;
    if (!running || running.exitCode !== null) return;
    const gone = new Promise(resolve => running.on('exit', resolve));
    running.kill('SIGCONT');
    running.kill('SIGKILL');
    await gone;
  }

  /** Still connected, but neither reads nor answers. */
  freeze() {
    this.process?.kill('SIGSTOP');
  }

  thaw() {
    this.process?.kill('SIGCONT');
  }

  /** Files of what was published under that key, oldest first. */
  async recordings(key: string): Promise<string[]> {
    const files = (await readdir(this.folder)).filter(file => file.startsWith(`${key}-`));
    return files.sort().map(file => path.join(this.folder, file));
  }

  async close() {
    await this.kill();
    await rm(this.folder, { recursive: true, force: true });
  }
}

/** A player is sent away when its stream ends, as a relay's targets then are. */
const guardedApplication = (name: string, folder: string, gate: string) => `
    application ${name} {
      live on;
      idle_streams off;
      # Who joins between two key frames would take the stream for one of sound alone.
      wait_key on;
      wait_video on;
      record all;
      record_path ${folder};
      record_unique on;
      on_publish ${gate};
    }`;

/** One process that stays in the foreground, so that signals reach all of it. */
const configuration = (port: number, folder: string, guarded?: Guarded) => `
load_module /usr/lib/nginx/modules/ngx_rtmp_module.so;
daemon off;
master_process off;
pid ${folder}/nginx.pid;
events {}
rtmp {
  access_log off;
  server {
    listen 127.0.0.1:${port};
    chunk_size 4096;
    application live {
      live on;
      record all;
      record_path ${folder};
      record_unique on;
    }
    application closed {
      live on;
      deny publish all;
    }
    ${guarded?.applications.map(name => guardedApplication(name, folder, guarded.gate)).join('') ?? ''}
  }
}
`;
