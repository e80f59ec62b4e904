import type { WidgetWithOwnWindow } from 'services/sources/settings-windows';

/** The views that windows show. Each has a line in `views/registry/components.ts`. */
export type WindowView =
  | 'AddSource'
  | 'AdvancedAudio'
  | 'AdvancedStatistics'
  | 'BrowserSourceInteraction'
  | 'CustomCodeWindow'
  | 'EditStreamWindow'
  | 'EditTransform'
  | 'EventFilterMenu'
  | 'FFZSettings'
  | 'GameOverlayEventFeed'
  | 'GoLiveWindow'
  | 'GuestCamProperties'
  | 'IconLibraryProperties'
  | 'ManageSceneCollections'
  | 'MediaGallery'
  | 'MultistreamChatInfo'
  | 'NameFolder'
  | 'NameScene'
  | 'NotificationsAndNews'
  | 'OverlayPlaceholder'
  | 'PlatformAppDisplay'
  | 'PlatformAppPopOut'
  | 'Projector'
  | 'RecentEvents'
  | 'RenameSource'
  | 'SafeMode'
  | 'SceneTransitions'
  | 'ScreenCaptureProperties'
  | 'Settings'
  | 'SharedComponentsLibrary'
  | 'SourceFilters'
  | 'SourceProperties'
  | 'SourcePropertiesDeprecated'
  | 'SourceShowcase'
  | 'Troubleshooter'
  | 'WidgetWindow'
  | WidgetWithOwnWindow;

/** The views that stand above the form of some sources. */
export type SourcePanel = 'PlatformAppProperties' | 'TallylineProperties';
