import { useEffect } from 'react';
import { $t } from 'services/i18n';
import { showMessageBox } from 'services/message-boxes';
import { getStartRecord } from 'shell/client/ipc';
import { onCloseWindow, orderWindow } from 'shell/client/window';
import { getCloseGuard } from 'views/hooks/use-close-guard';
import { Services } from 'views/services';

async function mayExitWhileLive() {
  const answer = await showMessageBox({
    type: 'warning',
    message: $t('Are you sure you want to exit while live?'),
    buttons: [$t('Cancel'), $t('OK')],
    cancelId: 0,
  });
  return answer === 1;
}

async function mayClose() {
  const isMain = getStartRecord().windowId === 'main';
  const isLive = isMain && Services.StreamingService.views.isStreaming;
  for (const ask of [isLive && mayExitWhileLive, getCloseGuard()]) {
    if (!ask) continue;
    // The taskbar also closes what is minimized.
    orderWindow('show');
    if (!(await ask())) return false;
  }
  return true;
}

let isAsking = false;

export async function closeWindow() {
  if (isAsking) return orderWindow('show');
  isAsking = true;
  const isWanted = await mayClose().finally(() => {
    isAsking = false;
  });
  if (!isWanted) return;
  if (getStartRecord().windowId === 'child') Services.WindowsService.actions.closeChildWindow();
  else orderWindow('close');
}

/** The window manager's ways to close the window ask the same as its own button. */
export function useClosing(ready: boolean) {
  useEffect(() => (ready ? onCloseWindow(closeWindow) : undefined), [ready]);
}
