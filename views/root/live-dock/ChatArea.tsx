import { Menu } from 'antd';
import { $t } from 'services/i18n';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { useStoreState } from 'views/hooks/use-store-state';
import { NamedView } from 'views/registry/NamedView';
import { Services } from 'views/services';
import { IconButton } from 'views/shared/IconButton';
import { keepArrowKeys } from 'views/shared/keep-arrow-keys';
import { useController } from 'views/store';
import Chat from './Chat';
import styles from './LiveDock.module.css';
import { LiveDockContext, platformChat, relayChat } from './live-dock-controller';

function ChatTabs({ visibleChat, setChat }: { visibleChat: string; setChat(key: string): void }) {
  const dock = useController(LiveDockContext);
  const tabs = useStoreState(() => dock.chatTabs);
  const isPopOutAllowed = useStoreState(() => dock.isPopOutAllowed);
  return (
    <div className={styles.tabs}>
      <Menu
        mode="horizontal"
        aria-label={$t('Chat')}
        items={tabs.map(({ name, value }) => ({ key: value, label: name }))}
        selectedKeys={[visibleChat]}
        onClick={({ key }) => setChat(key)}
        onKeyDown={keepArrowKeys}
      />
      {isPopOutAllowed && (
        <IconButton
          icon="icon-pop-out-1"
          title={$t('Pop out to new window')}
          onClick={dock.popOut}
        />
      )}
      <IconButton
        icon="icon-information"
        title={$t(
          'You can now reply to Twitch, YouTube and Facebook messages in Multichat. Click to learn more.',
        )}
        placement="topRight"
        onClick={dock.showMultistreamChatInfo}
      />
    </div>
  );
}

export function ChatArea() {
  const dock = useController(LiveDockContext);
  // The picture follows the theme.
  useRealmObject(Services.CustomizationService.state);
  const selectedChat = dock.store.useState(state => state.selectedChat);
  const { hasChat, isOffline, hasTabs, isCovered, isLoading, isRestreaming } = useStoreState(
    () => ({
      hasChat: dock.hasChat,
      isOffline: dock.isChatOffline,
      hasTabs: dock.hasChatTabs,
      isCovered: dock.hideStyleBlockers,
      isLoading: dock.applicationLoading,
      isRestreaming: dock.isRestreaming,
    }),
  );

  if (isOffline) {
    return (
      <div className={styles.offline}>
        <img src={dock.offlineImageSrc} alt="" />
        {!isCovered && $t('Your chat is currently offline')}
      </div>
    );
  }
  const isApp = selectedChat !== platformChat && selectedChat !== relayChat;
  // An app's page would end with its view, and what was typed into it.
  if (!hasChat || (isCovered && !isApp)) return null;
  const appPage = { appId: selectedChat, pageSlot: dock.pageSlot, className: styles.page };
  return (
    <>
      {hasTabs && <ChatTabs visibleChat={selectedChat} setChat={dock.setChat} />}
      {isApp && <NamedView name="PlatformAppPageView" componentProps={appPage} />}
      {!isApp && !isLoading && (
        <Chat key={selectedChat} restream={isRestreaming && selectedChat === relayChat} />
      )}
    </>
  );
}
