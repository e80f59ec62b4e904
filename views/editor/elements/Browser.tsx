import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import BrowserView from 'views/shared/BrowserView';
import { createElementView, ElementNotice } from './use-base-element';
import { toWebAddress } from './web-address';

/** The web page that the current tab names, in the session of the user's account. */
export const Browser = createElementView(() => {
  const { address, partition } = useStoreState(() => ({
    address: toWebAddress(Services.LayoutService.views.currentTab.slottedElements.Browser?.src),
    partition: Services.UserService.state.auth?.partition,
  }));
  if (!address) {
    return <ElementNotice>{$t('Give this website an address in the Layout Editor')}</ElementNotice>;
  }
  return (
    <BrowserView
      key={`${partition} ${address}`}
      src={address}
      options={{ partition }}
      style={{ height: '100%' }}
    />
  );
});
