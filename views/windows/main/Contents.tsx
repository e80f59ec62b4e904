/*
 * Lays out the main window below its title bar, with the live dock on either side of the middle
 * column. The measured width decides whether the dock fits. A page can report through onTotalWidth
 * how much width it needs, and that figure feeds both this decision and the bounds of the dock.
 * Onboarding is shown alone, without navigation, dock or footer.
 */
import cx from 'classnames';
import { useRef, useState } from 'react';
import type { AppPage, PageParams } from 'services/navigation';
import { getPlatformService } from 'services/platforms';
import { useMeasure } from 'views/hooks/use-measure';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { useStoreState } from 'views/hooks/use-store-state';
import { NamedView } from 'views/registry/NamedView';
import { hasFooter } from 'views/root/footer/has-footer';
import { Services } from 'views/services';
import styles from './Contents.module.css';
import { DockPane } from './DockPane';
import { hasRoomForDock } from './dock-width';

interface ContentsProps {
  page: AppPage;
  params: PageParams;
  loading: boolean;
}

/** Below it the footer's figures are set smaller. */
const compactWidth = 1200;

/**
 * Without a primary platform there is no dock. Only an explicit false in liveDockEnabled refuses
 * it, so a platform that leaves it unset has one.
 */
function isDockAllowed() {
  const platform = Services.UserService.state.auth?.primaryPlatform;
  return !!platform && getPlatformService(platform)?.liveDockEnabled !== false;
}

/** What lies below the title bar: the navigation, the dock, and the page above its footer. */
export function Contents({ page, params, loading }: ContentsProps) {
  const root = useRef<HTMLDivElement>(null);
  const middle = useRef<HTMLDivElement>(null);
  // While nothing is measured this is 0, which hasRoomForDock refuses, so the dock waits until the
  // width is known.
  const windowWidth = useMeasure(root, width => width) ?? 0;
  const isCompact = useMeasure(middle, width => width < compactWidth);
  const [minEditorWidth, setMinEditorWidth] = useState(500);
  const { leftDock } = useRealmObject(Services.CustomizationService.state);
  const dockAllowed = useStoreState(isDockAllowed);

  const isAlone = page === 'Onboarding';
  // Only Studio reserves room for an editor: with a minimum of 1400 it needs a window of 1500,
  // while other pages need just over 1070.
  const hasRoom = hasRoomForDock(windowWidth, page === 'Studio' ? minEditorWidth : 0);
  const dock = dockAllowed && hasRoom && !isAlone && (
    <DockPane windowWidth={windowWidth} minEditorWidth={minEditorWidth} />
  );

  return (
    <div ref={root} className={styles.contents}>
      {!isAlone && (
        <div className={styles.side}>
          <NamedView name="SideNav" componentProps={{ locked: loading }} />
        </div>
      )}
      {leftDock && dock}
      <div
        ref={middle}
        className={cx(styles.middle, { 'main-middle--compact': isCompact })}
        data-tooltips
      >
        <main className={styles.page}>
          <NamedView name={page} componentProps={{ params, onTotalWidth: setMinEditorWidth }} />
        </main>
        {!isAlone && (
          <div className={styles.footer}>
            {hasFooter(page, loading) && <NamedView name="StudioFooter" />}
          </div>
        )}
      </div>
      {!leftDock && dock}
    </div>
  );
}
