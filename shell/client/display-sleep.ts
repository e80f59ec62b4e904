import { getIpc } from './ipc';

const holders = new Set<object>();

/** Keeps the screens from going dark until all who asked have called what they got back. Worker only. */
export function keepDisplayAwake(): () => void {
  const holder = {};
  holders.add(holder);
  getIpc().send('display-awake', true);
  return () => {
    if (holders.delete(holder) && holders.size === 0) getIpc().send('display-awake', false);
  };
}
