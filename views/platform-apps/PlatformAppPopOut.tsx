import type { EAppPageSlot } from 'services/platform-apps';
import { useOneOffWindowParams } from 'views/hooks/use-window-params';
import { AppPagePlace } from './PlatformAppPageView';

/** The page would cover the edges by which the window is resized. */
const style = { height: '100%', padding: '0 4px 4px' };

/** The service closes the window when the app is unloaded. */
export default function PlatformAppPopOut() {
  const { appId, pageSlot } = useOneOffWindowParams<{ appId: string; pageSlot: EAppPageSlot }>();
  return <AppPagePlace appId={appId} pageSlot={pageSlot} style={style} />;
}
