import CSSMotion from '@rc-component/motion';
import cx from 'classnames';
import { useDeferredValue, useEffect } from 'react';
import { getIpc } from 'shell/client/ipc';
import { useLoading } from 'views/hooks/use-loading';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { useStoreState } from 'views/hooks/use-store-state';
import { NamedView } from 'views/registry/NamedView';
import { useClosing } from 'views/root/close-window';
import { WindowEdges } from 'views/root/WindowEdges';
import { dragWindow } from 'views/root/window-drag';
import { Services } from 'views/services';
import { ThemeRoot } from 'views/shared/ThemeRoot';
import styles from './Main.module.css';
import { Contents } from './main/Contents';
import { useFileDrops } from './main/use-file-drops';
import { useStyleBlockersOnResize } from './use-style-blockers-on-resize';
import { useWindowReady } from './use-window-ready';

/** Pages that stay visible while something long runs. */
const pagesWithoutSpinner = ['Onboarding', 'BrowseOverlays'];

/** The studio window. */
export default function Main() {
  const { AppService, NavigationService } = Services;
  const { currentPage, params } = useRealmObject(NavigationService.state);
  const loading = useLoading();
  const errorAlert = useStoreState(() => AppService.state.errorAlert);
  const ready = useWindowReady();
  const spinner = loading && !pagesWithoutSpinner.includes(currentPage);
  const isFree = ready && !spinner;
  // Drawn piece by piece: at once, a whole page would hold up the window that it appears in.
  const hasContents = useDeferredValue(isFree) && isFree;
  // The window of dialogs loads after it.
  useEffect(() => {
    if (hasContents) requestIdleCallback(() => getIpc().send('main-drawn'));
  }, [hasContents]);
  useClosing(ready);
  useStyleBlockersOnResize();
  useFileDrops(ready && !loading && currentPage === 'Studio');

  return (
    <ThemeRoot className={styles.main}>
      {ready && (
        <NamedView
          name="TitleBar"
          componentProps={{ windowId: 'main', className: errorAlert ? styles.titlebarError : '' }}
        />
      )}
      {hasContents && <Contents page={currentPage} params={params} loading={loading} />}
      <CSSMotion visible={!hasContents} motionName="fade" motionAppear={false} removeOnLeave>
        {({ className, style }, ref) => (
          <div
            ref={ref}
            className={cx(styles.loading, className, {
              [styles.initialLoading]: !ready,
              [styles.leaving]: hasContents,
            })}
            style={style}
            onPointerDown={dragWindow}
          >
            <NamedView name="Loader" />
          </div>
        )}
      </CSSMotion>
      <WindowEdges />
    </ThemeRoot>
  );
}
