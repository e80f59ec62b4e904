import { spawn } from 'node:child_process';
import { dialogEnvironment } from 'util/dialog-environment';

export interface ErrorBox {
  title: string;
  text: string;
}

/** Tells the user what no window of ours can tell any more. Settled once they have read it. */
export function showErrorBox(title: string, text: string): Promise<void> {
  if (!process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) return Promise.resolve();
  const box = spawn('zenity', ['--error', '--no-markup', `--title=${title}`, `--text=${text}`], {
    stdio: 'ignore',
    env: dialogEnvironment(),
  });
  const close = () => box.kill();
  process.once('exit', close);
  return new Promise<void>(resolve => {
    box.on('exit', () => resolve());
    // Without the program the log alone tells it.
    box.on('error', () => resolve());
  }).finally(() => process.off('exit', close));
}
