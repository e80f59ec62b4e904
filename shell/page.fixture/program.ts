import { createShell } from 'shell/index';

/** A main process that opens a window, says which process the browser is, and never ends by itself. */
const [pagesFolder, profileFolder] = process.argv.slice(2);
const shell = await createShell({
  pagesFolder,
  profileFolder,
  startRecord: () => ({}),
  handle: () => null,
  log: (_, message) => console.error(message),
});
await shell.openWindow({ url: '/?windowId=main', show: true });
process.send!('open');
