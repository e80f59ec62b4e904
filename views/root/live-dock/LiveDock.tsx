import cx from 'classnames';
import { useEffect, useState } from 'react';
import { $t } from 'services/i18n';
import { EStreamingState } from 'services/streaming';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { IconButton } from 'views/shared/IconButton';
import { useController } from 'views/store';
import { ChatArea } from './ChatArea';
import { DockHeader, DockTools } from './DockHeader';
import styles from './LiveDock.module.css';
import { LiveDockContext, LiveDockController, platformChat } from './live-dock-controller';

/** A stream that starts opens the dock. A chat that ends gives way to the platform's. */
function useStreamFollowing(dock: LiveDockController) {
  const isStarting = useStoreState(() => dock.streamingStatus === EStreamingState.Starting);
  const isRestreaming = useStoreState(() => dock.isRestreaming);
  const openChats = useStoreState(() => dock.openChats);
  const selectedChat = dock.store.useState(state => state.selectedChat);
  useEffect(() => {
    if (isStarting && Services.CustomizationService.state.livedockCollapsed)
      dock.setCollapsed(false);
  }, [dock, isStarting]);
  useEffect(() => {
    if (isStarting && isRestreaming) Services.RestreamService.actions.refreshChat();
  }, [isStarting, isRestreaming]);
  useEffect(() => {
    if (!openChats.includes(selectedChat)) dock.setChat(platformChat);
  }, [dock, openChats, selectedChat]);
}

function Panel({ onLeft }: { onLeft: boolean }) {
  const dock = useController(LiveDockContext);
  const { livedockCollapsed: isCollapsed } = useRealmObject(Services.CustomizationService.state);
  const canAnimate = dock.store.useState(state => state.canAnimate);
  useStreamFollowing(dock);
  const looks = {
    [styles.left]: onLeft,
    [styles.collapsed]: isCollapsed,
    [styles.canAnimate]: canAnimate,
  };
  return (
    <aside className={cx(styles.dock, looks)} aria-label={$t('Live Dock')}>
      <IconButton
        icon={cx('icon-back', { [styles.mirrored]: onLeft === isCollapsed })}
        title={isCollapsed ? $t('Open the live dock') : $t('Close the live dock')}
        placement={onLeft ? 'right' : 'left'}
        aria-expanded={!isCollapsed}
        className={styles.chevron}
        onClick={() => dock.setCollapsed(!isCollapsed)}
      />
      {!isCollapsed && (
        <div className={styles.contents}>
          <DockHeader />
          <DockTools />
          <ChatArea />
        </div>
      )}
    </aside>
  );
}

/** The panel that accompanies a stream: its status, the platform's tools and the chat. */
export default function LiveDock({ onLeft = false }: { onLeft?: boolean }) {
  const [controller] = useState(() => new LiveDockController());
  return (
    <LiveDockContext value={controller}>
      <Panel onLeft={onLeft} />
    </LiveDockContext>
  );
}
