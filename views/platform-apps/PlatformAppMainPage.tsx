import { $t } from 'services/i18n';
import { EAppPageSlot } from 'services/platform-apps';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import PlatformAppPageView from './PlatformAppPageView';

const pageSlot = EAppPageSlot.TopNav;

/** An app's own page in the main window. */
export default function PlatformAppMainPage({ params: { appId } }: { params: { appId: string } }) {
  const isPoppedOut = useStoreState(() =>
    Services.PlatformAppsService.views.getApp(appId)?.poppedOutSlots.includes(pageSlot),
  );
  if (isPoppedOut) {
    return (
      <p style={{ margin: 20 }}>{$t('This app is currently popped out in another window.')}</p>
    );
  }
  return (
    <PlatformAppPageView key={appId} appId={appId} pageSlot={pageSlot} style={{ height: '100%' }} />
  );
}
