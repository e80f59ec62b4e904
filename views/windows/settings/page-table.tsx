import type { ComponentType } from 'react';
import { ObsGenericSettingsForm } from './ObsGenericSettingsForm';
import type { SettingsPageProps } from './page-props';
import { GeneralSettings } from './pages/GeneralSettings';
import { MultistreamingSettings } from './pages/MultistreamingSettings';
import { NotificationsSettings } from './pages/NotificationsSettings';
import { OutputSettings } from './pages/OutputSettings';
import { StreamSettings } from './pages/StreamSettings';
import { VideoSettings } from './pages/video/VideoSettings';

interface SettingsPage {
  icon: string;
  View: ComponentType<SettingsPageProps>;
}

const EngineSettings = () => <ObsGenericSettingsForm />;

/** By category. The settings service gives the order; a category without a page is not listed. */
export const pages: Record<string, SettingsPage | undefined> = {
  Advanced: { icon: 'fas fa-cogs', View: EngineSettings },
  Audio: { icon: 'icon-audio', View: EngineSettings },
  General: { icon: 'icon-overview', View: GeneralSettings },
  Multistreaming: { icon: 'icon-multistream', View: MultistreamingSettings },
  Notifications: { icon: 'icon-notifications', View: NotificationsSettings },
  Output: { icon: 'fas fa-microchip', View: OutputSettings },
  Stream: { icon: 'fas fa-globe', View: StreamSettings },
  Video: { icon: 'fas fa-film', View: VideoSettings },
};
