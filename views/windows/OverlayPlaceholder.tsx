import { getStartRecord } from 'shell/client/ipc';
import { useStoreState } from 'views/hooks/use-store-state';
import { dragWindow } from 'views/root/window-drag';
import { Services } from 'views/services';
import styles from './OverlayPlaceholder.module.css';

/** Stands for a window of the game overlay while the user drags it to its place. */
export default function OverlayPlaceholder() {
  const { windowId } = getStartRecord();
  const title = useStoreState(() => Services.WindowsService.state[windowId]?.title);
  return (
    <div className={styles.container} onPointerDown={dragWindow}>
      <div className={styles.outline}>
        <h1 className={styles.title}>{title}</h1>
      </div>
    </div>
  );
}
