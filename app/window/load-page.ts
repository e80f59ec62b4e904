import { attachShell } from 'shell/client/ipc';
import { connectPage } from 'shell/client/page';
import { orderWindow } from 'shell/client/window';

/** Resolves once the page has been painted, or soon after where nothing is. */
const firstPaint = () =>
  new Promise<void>(resolve => {
    requestAnimationFrame(() => setTimeout(resolve));
    setTimeout(resolve, 100);
  });

const { ipc, record } = connectPage();
attachShell(ipc, record);
if (record.windowId === 'main') {
  orderWindow('appear');
  performance.mark('shown');
}
// The user sees the window before its scripts, which take a while.
await firstPaint();
await import('./page');
