import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { createServer } from 'node:net';
import { join } from 'node:path';
import { makeFolder } from './folder';
import { endingWithUs, endProcess } from './processes';

/** A session bus of its own, for `DBUS_SESSION_BUS_ADDRESS`. */
export async function startSessionBus() {
  const settings = `--config-file=${join(import.meta.dirname, 'session-bus.conf')}`;
  const command = ['dbus-daemon', settings, '--nofork', '--print-address'];
  const daemon = spawn('setpriv', endingWithUs(...command), {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  const [address] = await once(daemon.stdout, 'data');
  return { address: String(address).trim(), stop: () => endProcess(daemon) };
}

/** Takes connections, and never says a word. */
export async function startSilentBus() {
  const path = join(makeFolder(), 'bus');
  const server = createServer().listen(path);
  await once(server, 'listening');
  return { address: `unix:path=${path}`, stop: () => void server.close() };
}
