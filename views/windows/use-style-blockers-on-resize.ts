import { useEffect } from 'react';
import { getStartRecord } from 'shell/client/ipc';
import { Services } from 'views/services';

const settleTime = 200;

/** Embedded web pages lie over the window: they step aside while it is resized. */
export function useStyleBlockersOnResize(active = true) {
  useEffect(() => {
    if (!active) return;
    const { WindowsService } = Services;
    const { windowId } = getStartRecord();
    let timer: ReturnType<typeof setTimeout> | undefined;
    const onResize = () => {
      if (!timer) WindowsService.actions.updateStyleBlockers(windowId, true);
      clearTimeout(timer);
      timer = setTimeout(() => {
        timer = undefined;
        WindowsService.actions.updateStyleBlockers(windowId, false);
      }, settleTime);
    };
    window.addEventListener('resize', onResize);
    return () => {
      window.removeEventListener('resize', onResize);
      if (!timer) return;
      clearTimeout(timer);
      WindowsService.actions.updateStyleBlockers(windowId, false);
    };
  }, [active]);
}
