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
    const hide = (isHidden: boolean) =>
      WindowsService.actions.updateStyleBlockers(windowId, isHidden);
    const settle = () => {
      timer = undefined;
      hide(false);
    };
    const onResize = () => {
      if (!timer) {
        // Whoever has hidden them for a reason of its own also brings them back.
        if (WindowsService.state[windowId]?.hideStyleBlockers) return;
        hide(true);
      }
      clearTimeout(timer);
      timer = setTimeout(settle, settleTime);
    };
    window.addEventListener('resize', onResize);
    return () => {
      window.removeEventListener('resize', onResize);
      if (!timer) return;
      clearTimeout(timer);
      settle();
    };
  }, [active]);
}
