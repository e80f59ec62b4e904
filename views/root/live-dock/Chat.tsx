import cx from 'classnames';
import { useEffect, useRef } from 'react';
import { Utils } from 'services/utils';
import { onUnload } from 'util/on-unload';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { PageFailure } from 'views/shared/BrowserView';
import { followBounds } from 'views/shared/follow-bounds';
import styles from './LiveDock.module.css';

/** The place over which a chat's page lies: the relay's with `restream`, else the platform's. */
export default function Chat({ restream }: { restream: boolean }) {
  const place = useRef<HTMLDivElement>(null);
  const hasFailed = useStoreState(() =>
    restream ? Services.RestreamService.state.hasChatFailed : Services.ChatService.state.hasFailed,
  );

  useEffect(() => {
    const { ChatService, RestreamService } = Services;
    const chat = restream ? RestreamService.actions : ChatService.actions;
    const windowId = Utils.getWindowId();
    ChatService.actions.unmountChat();
    RestreamService.actions.unmountChat(windowId);
    chat.mountChat(windowId);
    const stopFollowing = followBounds(place.current!, ({ x, y, width, height }) =>
      chat.setChatBounds({ x, y }, { x: width, y: height }),
    );
    const unmount = () => chat.unmountChat(windowId);
    const stopWaiting = onUnload(unmount);
    return () => {
      stopFollowing();
      stopWaiting();
      unmount();
    };
  }, [restream]);

  const { ChatService, RestreamService } = Services;
  const refresh = () => (restream ? RestreamService : ChatService).actions.refreshChat();
  return (
    <div ref={place} className={cx(styles.page, styles.chat)}>
      {hasFailed && <PageFailure onRetry={refresh} />}
    </div>
  );
}
