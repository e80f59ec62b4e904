import type { ComponentType } from 'react';
import type { SettingsCategory } from 'services/settings/categories';
import { ObsGenericSettingsForm } from './ObsGenericSettingsForm';
import type { SettingsPageProps } from './page-props';
import { AppearanceSettings } from './pages/appearance/AppearanceSettings';
import { DeveloperSettings } from './pages/DeveloperSettings';
import { ExperimentalSettings } from './pages/ExperimentalSettings';
import { GameOverlay } from './pages/GameOverlay';
import { GeneralSettings } from './pages/GeneralSettings';
import { Hotkeys } from './pages/hotkeys/Hotkeys';
import { InstalledApps } from './pages/InstalledApps';
import { MultistreamingSettings } from './pages/MultistreamingSettings';
import { NotificationsSettings } from './pages/NotificationsSettings';
import { OutputSettings } from './pages/OutputSettings';
import { OverlaySettings } from './pages/OverlaySettings';
import { RemoteControlSettings } from './pages/RemoteControlSettings';
import { StreamSettings } from './pages/stream/StreamSettings';
import { Support } from './pages/support/Support';
import { VirtualWebcamSettings } from './pages/VirtualWebcamSettings';
import { VideoSettings } from './pages/video/VideoSettings';

interface SettingsPage {
  icon: string;
  View: ComponentType<SettingsPageProps>;
}

const EngineSettings = () => <ObsGenericSettingsForm />;

/** By category. The settings service gives the order; the one without a page is not listed. */
export const pages: Record<string, SettingsPage | undefined> = {
  Advanced: { icon: 'fas fa-cogs', View: EngineSettings },
  Appearance: { icon: 'icon-settings-3-1', View: AppearanceSettings },
  Audio: { icon: 'icon-audio', View: EngineSettings },
  Developer: { icon: 'far fa-file-code', View: DeveloperSettings },
  Experimental: { icon: 'fas fa-flask', View: ExperimentalSettings },
  'Game Overlay': { icon: 'icon-full-screen', View: GameOverlay },
  General: { icon: 'icon-overview', View: GeneralSettings },
  'Get Support': { icon: 'icon-question', View: Support },
  Hotkeys: { icon: 'icon-settings', View: Hotkeys },
  'Installed Apps': { icon: 'icon-store', View: InstalledApps },
  Multistreaming: { icon: 'icon-multistream', View: MultistreamingSettings },
  Notifications: { icon: 'icon-notifications', View: NotificationsSettings },
  Output: { icon: 'fas fa-microchip', View: OutputSettings },
  'Remote Control': { icon: 'fas fa-play-circle', View: RemoteControlSettings },
  'Scene Collections': { icon: 'icon-themes', View: OverlaySettings },
  Stream: { icon: 'fas fa-globe', View: StreamSettings },
  Video: { icon: 'fas fa-film', View: VideoSettings },
  'Virtual Webcam': { icon: 'fas fa-camera', View: VirtualWebcamSettings },
} satisfies Record<Exclude<SettingsCategory, 'StreamSecond'>, SettingsPage>;
