import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { endingWithUs, endProcess } from './processes';

/** A session bus of its own, for `DBUS_SESSION_BUS_ADDRESS`. */
export async function startSessionBus() {
  const command = ['dbus-daemon', '--session', '--nofork', '--print-address'];
  const daemon = spawn('setpriv', endingWithUs(...command), {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  const [address] = await once(daemon.stdout, 'data');
  return { address: String(address).trim(), stop: () => endProcess(daemon) };
}
