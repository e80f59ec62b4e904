import { getStartRecord } from 'shell/client/ipc';
import { useStoreState } from 'views/hooks/use-store-state';
import { NamedView } from 'views/registry/NamedView';
import { useClosing } from 'views/root/close-window';
import { WindowEdges } from 'views/root/WindowEdges';
import { Services } from 'views/services';
import { ThemeRoot } from 'views/shared/ThemeRoot';
import styles from './DialogWindow.module.css';
import { useStyleBlockersOnResize } from './use-style-blockers-on-resize';
import { useWindowReady } from './use-window-ready';
import { Waiting } from './Waiting';

/** Frames every window beside the studio and its dialogs: projectors, pop-outs. */
export default function OneOffWindow() {
  const { windowId } = getStartRecord();
  const ready = useWindowReady();
  const { componentName, isFullScreen, resizable } = useStoreState(() => {
    const record = Services.WindowsService.state[windowId];
    return {
      componentName: record?.componentName ?? 'Blank',
      isFullScreen: record?.isFullScreen,
      resizable: record?.resizable !== false,
    };
  });
  useClosing(ready);
  useStyleBlockersOnResize();
  return (
    <ThemeRoot className={styles.window}>
      {ready && !isFullScreen && <NamedView name="TitleBar" componentProps={{ windowId }} />}
      <div className={styles.content}>
        {ready ? <NamedView name={componentName} whileLoading={<Waiting />} /> : <Waiting />}
      </div>
      {resizable && !isFullScreen && <WindowEdges outlined />}
    </ThemeRoot>
  );
}
