import cx from 'classnames';
import { type CSSProperties, useEffect, useRef, useState } from 'react';
import { $t } from 'services/i18n';
import type { EAppPageSlot } from 'services/platform-apps';
import { openExternal } from 'shell/client/external';
import { getStartRecord } from 'shell/client/ipc';
import { useSubscription } from 'views/hooks/timing';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { PageFailure } from 'views/shared/BrowserView';
import { followBounds } from 'views/shared/follow-bounds';
import { Spinner } from 'views/shared/Spinner';
import styles from './PlatformAppPageView.module.css';

interface PlatformAppPageViewProps {
  appId: string;
  pageSlot: EAppPageSlot;
  style?: CSSProperties;
  className?: string;
}

const uninstallArticle = '/content-hub/post/how-to-uninstall-apps-from-quillmarch-desktop';

/** A release that waits for its container's id must not overtake the next mount of this window. */
let lastRelease: Promise<unknown> = Promise.resolve();

/** An app's page, which gives way while it has a window of its own. */
export default function PlatformAppPageView(props: PlatformAppPageViewProps) {
  const isPoppedOut = useStoreState(() =>
    Services.PlatformAppsService.views.getApp(props.appId)?.poppedOutSlots.includes(props.pageSlot),
  );
  if (!isPoppedOut) return <AppPagePlace key={props.appId} {...props} />;
  return <p style={{ margin: 20 }}>{$t('This app is currently popped out in another window.')}</p>;
}

/** The shell hides the page under dialogs and during a resize, so it stays mounted then. */
export function AppPagePlace(props: PlatformAppPageViewProps) {
  const { PlatformAppsService, UrlService } = Services;
  const { appId, pageSlot } = props;
  const isDelisted = useStoreState(() => PlatformAppsService.views.getDelisted(appId));
  const placeholder = useRef<HTMLDivElement>(null);
  const [attempt, setAttempt] = useState(0);
  /** Null while the app isn't loaded. */
  const [containerId, setContainerId] = useState<string | null>();
  const [failedIds, setFailedIds] = useState<string[]>([]);
  const [arrivedId, setArrivedId] = useState<string | null>(null);
  const mountAgain = () => setAttempt(last => last + 1);
  const hasFailed = Boolean(containerId && failedIds.includes(containerId));

  useSubscription(PlatformAppsService.appLoad, ({ id }) => id === appId && mountAgain());
  useSubscription(
    PlatformAppsService.sourceRefresh,
    id => id === appId && hasFailed && mountAgain(),
  );
  useSubscription(PlatformAppsService.containerFailed, id => setFailedIds(ids => [...ids, id]));

  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt mounts anew
  useEffect(() => {
    const { actions } = Services.PlatformAppsService;
    const { windowId } = getStartRecord();
    const element = placeholder.current!;
    let stopFollowing = () => {};
    const mounting = lastRelease
      .then(() => actions.return.mountContainer(appId, pageSlot, windowId, windowId))
      .then(id => {
        setContainerId(id);
        if (!id) return null;
        void actions.return.waitForContainer(id).then(() => setArrivedId(id));
        stopFollowing = followBounds(element, ({ x, y, width, height }) =>
          actions.setContainerBounds(id, { x, y }, { x: width, y: height }),
        );
        return id;
      })
      .catch(error => console.error('The page of an app could not be shown:', error));
    return () => {
      lastRelease = mounting.then(id => {
        stopFollowing();
        if (id) actions.unmountContainer(id, windowId);
      });
    };
  }, [appId, pageSlot, attempt]);

  return (
    <div className={cx(styles.view, props.className)} style={props.style}>
      {isDelisted && (
        <button
          type="button"
          className={styles.delistContainer}
          onClick={() => openExternal(UrlService.getQuillmarchPage(uninstallArticle))}
        >
          <i className="icon-error" aria-hidden />
          {$t(
            "The developer has ended support for this app. The app may continue to work, but it won't recieve any updates. If you wish to uninstall, please follow the directions here.",
          )}
        </button>
      )}
      <div ref={placeholder} className={styles.placeholder} data-app-page={appId}>
        {containerId && containerId !== arrivedId && <Spinner visible pageLoader />}
        {hasFailed && <PageFailure onRetry={mountAgain} />}
        {containerId === null && (
          <PageFailure onRetry={() => PlatformAppsService.actions.refreshProductionApps()} />
        )}
      </div>
    </div>
  );
}
