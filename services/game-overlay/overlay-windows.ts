import type { Subscription } from 'rxjs';
import { enableBTTVEmotesScript } from 'services/chat/emote-scripts';
import { loadChat } from 'services/chat/load-chat';
import { adaptPage, addStylesScript } from 'services/chat/page-scripts';
import { Inject } from 'services/core';
import type { CustomizationService } from 'services/customization';
import type { UrlService } from 'services/hosts';
import { $t } from 'services/i18n';
import type { StreamingService } from 'services/streaming';
import type { UserService } from 'services/user';
import type { WindowsService } from 'services/windows';
import type { OverlayWindow } from 'services/windows/overlay-window';
import type { OverlayWindowOptions } from 'services/windows/window-records';
import { EmbeddedPage } from 'shell/client/embedded-page';
import type { OverlayHandle } from 'shell/client/game-overlay';
import { warnOfFailure } from 'util/requests';
import { type OverlayWindowName, windowSizes } from './places';

const retryMilliseconds = 10_000;

/** Nobody can click or type there, so only the messages stay. */
const onlyMessagesScript = `
  for (const name of ['chat-input', 'webComposerBlock__3lT5b'])
    document.getElementsByClassName(name)[0]?.style.setProperty('display', 'none');
  ${addStylesScript(`
    .recent-events__header, .recent-events__tabs, .popout--recent-events,
    .stream-chat :is(.stream-chat-header, .chat-input),
    #__layout .popout-container :is(.chat-wrap .chat-header, .input-panels-container, .gift-rank-header) {
      display: none !important;
    }
    #__layout .popout-container .chat-wrap { min-width: ${windowSizes.chat.width}px }`)}
  void 0`;

/** The pages of a running overlay, and the placeholders that the user drags in their stead. */
export class OverlayWindows {
  @Inject() private customizationService!: CustomizationService;
  @Inject() private streamingService!: StreamingService;
  @Inject() private urlService!: UrlService;
  @Inject() private userService!: UserService;
  @Inject() private windowsService!: WindowsService;

  readonly handles: Record<OverlayWindowName, OverlayHandle>;
  readonly placeholders: Record<OverlayWindowName, OverlayWindow>;
  /** Its window then shows the browser's own error, which has no place over a game. */
  hasChatFailed = false;

  private readonly feed: OverlayWindow;
  private readonly chat: EmbeddedPage;
  private readonly chatChanges: Subscription;
  private chatUrl = '';
  private retry?: NodeJS.Timeout;

  constructor(private readonly onChatFailureChanged: () => void) {
    this.feed = this.openWindow('recentEvents', {
      componentName: 'GameOverlayEventFeed',
      queryParams: { gameOverlay: true },
    });
    this.chat = new EmbeddedPage({
      partition: this.userService.state.auth?.partition,
      isMuted: true,
      backgroundColor: this.customizationService.state.windowBackground,
    });
    const placeholder = { componentName: 'OverlayPlaceholder', alwaysOnTop: true } as const;
    this.placeholders = {
      recentEvents: this.openWindow('recentEvents', { ...placeholder, title: $t('Recent Events') }),
      chat: this.openWindow('chat', { ...placeholder, title: $t('Chat') }),
    };
    this.handles = {
      recentEvents: { windowId: this.feed.windowId },
      chat: { pageId: this.chat.id },
    };

    this.chat.on('document-ready', () => this.adaptChat());
    this.chat.on('navigated', () => this.setChatFailed(false));
    this.chat.on('failed', () => this.setChatFailed(true));
    this.followChat();
    this.chatChanges = this.streamingService.streamInfoChanged.subscribe(() => this.followChat());
  }

  destroy() {
    this.chatChanges.unsubscribe();
    clearTimeout(this.retry);
    for (const window of [this.feed, this.chat, ...Object.values(this.placeholders)])
      window.destroy();
  }

  private openWindow(name: OverlayWindowName, options: OverlayWindowOptions) {
    return this.windowsService.createOneOffWindowForOverlay({
      ...windowSizes[name],
      backgroundColor: this.customizationService.state.windowBackground,
      frame: false,
      skipTaskbar: true,
      resizable: false,
      isFullScreen: true,
      ...options,
    });
  }

  private followChat() {
    const { chatUrl } = this.streamingService.views;
    if (!chatUrl || chatUrl === this.chatUrl) return;
    this.chatUrl = chatUrl;
    loadChat(this.chat, chatUrl).catch(failure => {
      // The next news of the stream tries it again.
      if (this.chatUrl === chatUrl) this.chatUrl = '';
      warnOfFailure('The chat of the overlay has not loaded', failure);
    });
  }

  /** Nobody can refresh it there, so it tries again by itself. */
  private setChatFailed(hasFailed: boolean) {
    if (this.chat.isDestroyed) return;
    clearTimeout(this.retry);
    if (hasFailed) {
      this.chatUrl = '';
      this.retry = setTimeout(() => this.followChat(), retryMilliseconds);
    }
    if (hasFailed === this.hasChatFailed) return;
    this.hasChatFailed = hasFailed;
    this.onChatFailureChanged();
  }

  private adaptChat() {
    adaptPage(this.chat, onlyMessagesScript);
    // The address of the maker's chat holds the user's token, which is not for others' scripts.
    if (this.chat.address.startsWith(this.urlService.getQuillmarchPage('/'))) return;
    adaptPage(this.chat, enableBTTVEmotesScript(this.customizationService.isDarkTheme));
  }
}
