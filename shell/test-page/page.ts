import { connectPage } from 'shell/client/page';

/** Does what the test's main process says, and reports. */
const { ipc, record } = connectPage();
document.getElementById('name')!.textContent = location.search;

ipc.on('call', (channel: string, ...args: unknown[]) => {
  const start = performance.now();
  let result: unknown;
  try {
    result = ipc.sendSync(channel, ...args);
  } catch (error) {
    result = String(error);
  }
  ipc.send('called', result, performance.now() - start);
});
ipc.send('started', record);
