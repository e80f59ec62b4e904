import { getStartRecord } from 'shell/client/ipc';

export enum OS {
  Windows = 'win32',
  Mac = 'darwin',
  Linux = 'linux',
}

export const getOS = () => getStartRecord().platform as OS;

type Choice<T> = T | (() => T);

/** The entry for this system, called when it is a function. Where Linux has none it takes that of Windows. */
export function byOS<T>(choices: Partial<Record<OS, Choice<T>>>): T | undefined {
  const system = getOS();
  const choice = choices[system] ?? (system === OS.Linux ? choices[OS.Windows] : undefined);
  return typeof choice === 'function' ? (choice as () => T)() : choice;
}
