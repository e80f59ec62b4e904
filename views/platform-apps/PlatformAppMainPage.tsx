import { EAppPageSlot } from 'services/platform-apps';
import PlatformAppPageView from './PlatformAppPageView';

/** An app's own page in the main window. */
export default function PlatformAppMainPage({ params: { appId } }: { params: { appId: string } }) {
  return (
    <PlatformAppPageView appId={appId} pageSlot={EAppPageSlot.TopNav} style={{ height: '100%' }} />
  );
}
