import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { promisify } from 'node:util';
import { sleep } from 'util/time';
import { endProcess } from './processes';

const run = promisify(execFile);

export interface PrivateDisplay {
  /** For `DISPLAY` in the environment of what shall appear on it. */
  name: string;
  environment: NodeJS.ProcessEnv;
  stop(): Promise<void>;
}

/** An X display with a window manager that nobody else uses. */
export async function startDisplay(size = '1920x1080'): Promise<PrivateDisplay> {
  const server = spawn(
    // It ends with this process, even when nobody gets to stop it. The window manager follows it.
    'setpriv',
    [
      '--pdeathsig',
      'KILL',
      'Xvfb',
      '-displayfd',
      '3',
      '-screen',
      '0',
      `${size}x24`,
      '-nolisten',
      'tcp',
      '-noreset',
    ],
    { stdio: ['ignore', 'ignore', 'ignore', 'pipe'] },
  );
  const [number] = await Promise.race([
    once(server.stdio[3]!, 'data'),
    once(server, 'exit').then(() => Promise.reject(new Error('The X server did not start'))),
  ]);
  const name = `:${String(number).trim()}`;
  const environment = { ...process.env, DISPLAY: name };
  const manager = spawn('openbox', ['--sm-disable'], { env: environment, stdio: 'ignore' });
  const stop = async () => {
    await endProcess(manager);
    await endProcess(server);
  };

  for (let attempt = 0; ; attempt++) {
    const { stdout } = await run('xprop', ['-root', '_NET_SUPPORTING_WM_CHECK'], {
      env: environment,
    });
    if (stdout.includes('window id')) break;
    if (attempt === 100) {
      await stop();
      throw new Error('The window manager did not start');
    }
    await sleep(20);
  }
  // In the middle, each dialog that closes would hand the pointer to the window below, as a move
  // without buttons: that ends a drag which a test has begun through the browser.
  await run('xdotool', ['mousemove', ...size.split('x')], { env: environment });

  return { name, environment, stop };
}
