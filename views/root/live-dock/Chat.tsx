import { useEffect, useRef } from 'react';
import { Utils } from 'services/utils';
import { onUnload } from 'util/on-unload';
import { Services } from 'views/services';
import { followBounds } from 'views/shared/follow-bounds';
import styles from './LiveDock.module.css';

/** The place over which a chat's page lies: the relay's with `restream`, else the platform's. */
export default function Chat({ restream }: { restream: boolean }) {
  const place = useRef<HTMLDivElement>(null);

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

  return <div ref={place} className={styles.page} />;
}
