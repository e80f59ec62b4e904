import cx from 'classnames';
import { useEffect, useState } from 'react';
import { $t } from 'services/i18n';
import { getIpc, getStartRecord } from 'shell/client/ipc';
import { orderWindow } from 'shell/client/window';
import { isDevelopment } from 'util/build-mode';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { AppIcon } from 'views/shared/AppIcon';
import { BrambleSvg } from 'views/shared/BrambleSvg';
import { Banner } from './Banner';
import { closeWindow } from './close-window';
import { RunningOutputs } from './footer/RunningOutputs';
import { useMaximized } from './maximized';
import { OverlayDownload } from './OverlayDownload';
import styles from './TitleBar.module.css';
import { dragWindow } from './window-drag';

interface TitleBarProps {
  windowId: string;
  className?: string;
}

/** Turns true with the first error that any window logs; development builds only. */
function useLoggedError() {
  const [hasError, setHasError] = useState(false);
  useEffect(() => {
    if (isDevelopment()) return getIpc().on('unhandledErrorState', () => setHasError(true));
  }, []);
  return hasError;
}

const toggleMaximize = () => orderWindow('toggle-maximize');

export default function TitleBar({ windowId, className }: TitleBarProps) {
  const { WindowsService, CustomizationService } = Services;
  const { theme } = useRealmObject(CustomizationService.state);
  const { title, maximizable } = useStoreState(() => {
    const record = WindowsService.state[windowId];
    return { title: record?.title, maximizable: record?.maximizable !== false };
  });
  const hasError = useLoggedError();
  const isMaximized = useMaximized();
  const isMac = getStartRecord().platform === 'darwin';

  const bar = (
    <div
      data-name="title-bar"
      className={cx(styles.bar, theme, className, {
        [styles.mac]: isMac,
        [styles.error]: hasError,
      })}
    >
      {!isMac &&
        (theme.includes('vantor') ? (
          <BrambleSvg className={styles.icon} />
        ) : (
          <AppIcon className={styles.icon} />
        ))}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the bar of a window, with buttons beside it */}
      <div
        className={styles.title}
        onPointerDown={dragWindow}
        onDoubleClick={maximizable ? toggleMaximize : undefined}
      >
        {title}
      </div>
      {windowId === 'main' && <RunningOutputs />}
      {!isMac && (
        <div className={styles.actions}>
          {isDevelopment() && (
            <button
              type="button"
              className="icon-reset"
              title={$t('Reload')}
              onClick={() => orderWindow('reload')}
            />
          )}
          <button
            type="button"
            className="icon-subtract"
            title={$t('Minimize')}
            onClick={() => orderWindow('minimize')}
          />
          {maximizable && (
            <button
              type="button"
              className={isMaximized ? 'icon-reduce-screen' : 'icon-expand-1'}
              title={isMaximized ? $t('Restore') : $t('Maximize')}
              onClick={toggleMaximize}
            />
          )}
          <button
            type="button"
            className="icon-close"
            title={$t('Close')}
            onClick={({ currentTarget }) => {
              // The bar stays for the next dialog, which the space bar would close as well.
              if (windowId === 'child') currentTarget.blur();
              void closeWindow();
            }}
          />
        </div>
      )}
    </div>
  );
  return (
    <>
      {bar}
      {windowId === 'main' && (
        <>
          <Banner />
          <OverlayDownload />
        </>
      )}
    </>
  );
}
