import { enableFFZEmotesScript } from 'services/chat/emote-scripts';
import { adaptPage } from 'services/chat/page-scripts';
import { getAddress } from 'services/hosts';
import type { EmbeddedPage } from 'shell/client/embedded-page';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { Services } from 'views/services';
import BrowserView from 'views/shared/BrowserView';
import { ModalLayout } from 'views/shared/ModalLayout';

function addExtension(page: EmbeddedPage) {
  page.on('document-ready', () => {
    page.setZoomFactor(Services.CustomizationService.state.chatZoomFactor);
    adaptPage(page, enableFFZEmotesScript());
  });
}

/** FrankerFaceZ draws its settings into a chat of Twitch whose address asks for them. */
export default function FFZSettings() {
  const { isDarkTheme } = useRealmObject(Services.CustomizationService.state);
  const query = `ffz-settings${isDarkTheme ? '&darkpopout' : ''}`;
  return (
    <ModalLayout hideFooter>
      <BrowserView
        src={getAddress('twitchWeb', `/popout/frankerfacez/chat?${query}`)}
        options={{ partition: Services.UserService.state.auth?.partition }}
        onReady={addExtension}
      />
    </ModalLayout>
  );
}
