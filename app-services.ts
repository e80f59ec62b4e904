// Every service and helper class that can be found by name, under its own name.

export { AnnouncementsService } from 'services/announcements';
export { ExternalApiService } from 'services/api/external-api';
export { ExternalApiLimitsService } from 'services/api/external-api-limits';
export { InternalApiService } from 'services/api/internal-api';
export { IpcServerService } from 'services/api/ipc-server';
export { JsonrpcService } from 'services/api/jsonrpc';
export { RemoteControlService } from 'services/api/remote-control-api';
export { TcpServerService } from 'services/api/tcp-server';
export { AppService } from 'services/app';
export { ApplicationMenuService } from 'services/application-menu';
export { AudioService, AudioSource } from 'services/audio';
export { AutoConfigService } from 'services/auto-config';
export { CacheUploaderService } from 'services/cache-uploader';
export { ChatService } from 'services/chat';
export { ClipboardService } from 'services/clipboard';
export { CollectionToolsService } from 'services/collection-tools';
export { CrashReporterService } from 'services/crash-reporter';
export { CustomizationService } from 'services/customization';
export { DiagnosticsService } from 'services/diagnostics';
export { DismissablesService } from 'services/dismissables';
export { DualOutputService } from 'services/dual-output';
export { EditorService } from 'services/editor';
export { EditorCommandsService } from 'services/editor-commands';
export { FileManagerService } from 'services/file-manager';
export { FontLibraryService } from 'services/font-library';
export { GameOverlayService } from 'services/game-overlay';
export { GrowService } from 'services/grow';
export { GuestCamService } from 'services/guest-cam';
export { DefaultHardwareService, HardwareService } from 'services/hardware';
export { HighlighterService } from 'services/highlighter';
export { HostsService, UrlService } from 'services/hosts';
export { Hotkey, HotkeysService } from 'services/hotkeys';
export { I18nService } from 'services/i18n';
export { IncrementalRolloutService } from 'services/incremental-rollout';
export { SharedStorageService } from 'services/integrations/shared-storage';
export { TwitterService } from 'services/integrations/twitter';
export { KeyListenerService } from 'services/key-listener';
export { LayoutService } from 'services/layout';
export { MacPermissionsService } from 'services/mac-permissions';
export { MagicLinkService } from 'services/magic-link';
export { MarkersService } from 'services/markers';
export { MediaBackupService } from 'services/media-backup';
export { MediaGalleryService } from 'services/media-gallery';
export { MessageBoxesService } from 'services/message-boxes';
export { MetricsService } from 'services/metrics';
export { NavigationService } from 'services/navigation';
export { NotificationsService } from 'services/notifications';
export { ObsImporterService } from 'services/obs-importer';
export { ObsUserPluginsService } from 'services/obs-user-plugins';
export { OnboardingService } from 'services/onboarding';
export { OutageNotificationsService } from 'services/outage-notifications';
export { PageHoldsService } from 'services/page-holds';
export { PatchNotesService } from 'services/patch-notes';
export { PerformanceService } from 'services/performance';
export { PlatformAppStoreService } from 'services/platform-app-store';
export { PlatformAppsService } from 'services/platform-apps';
export { PlatformAppAssetsService } from 'services/platform-apps/assets';
export { FacebookScheduleService, FacebookService } from 'services/platforms/facebook';
export { InstagramService } from 'services/platforms/instagram';
export { KickService } from 'services/platforms/kick';
export { TikTokService } from 'services/platforms/tiktok';
export { TrovoService } from 'services/platforms/trovo';
export {
  TwitchContentClassificationService,
  TwitchService,
  TwitchTagsService,
} from 'services/platforms/twitch';
export { TwitterPlatformService } from 'services/platforms/twitter';
export { YoutubeService } from 'services/platforms/youtube';
export { ProjectorService } from 'services/projector';
export { ProtocolLinksService } from 'services/protocol-links';
export { RealmService } from 'services/realm';
export { RecentEventsService } from 'services/recent-events';
export { RecordingModeService } from 'services/recording-mode';
export { RestreamService } from 'services/restream';
export {
  OverlaysPersistenceService,
  SceneCollectionsServerApiService,
  SceneCollectionsService,
  SceneCollectionsStateService,
} from 'services/scene-collections';
export { Scene, SceneItem, SceneItemFolder, ScenesService } from 'services/scenes';
export { GlobalSelection, Selection, SelectionService } from 'services/selection';
export { SettingsService } from 'services/settings';
export { OutputSettingsService } from 'services/settings/output';
export { StreamSettingsService } from 'services/settings/streaming';
export { SettingsManagerService } from 'services/settings-manager';
export { ShortcutsService } from 'services/shortcuts';
export { SideNavService } from 'services/side-nav';
export { SignalsService } from 'services/signals-manager';
export { SourceFiltersService } from 'services/source-filters';
export { Source, SourcesService } from 'services/sources';
export { StreamAvatarService } from 'services/stream-avatar';
export { StreamingService } from 'services/streaming';
export { TallylinesService } from 'services/tallylines';
export { ThemeAuditService } from 'services/theme-audit';
export { ThemeLibraryService } from 'services/theme-library';
export { TouchBarService } from 'services/touch-bar';
export { TransitionsService } from 'services/transitions';
export { TroubleshooterService } from 'services/troubleshooter';
export { TwitchStudioImporterService } from 'services/twitch-studio-importer';
export { UsageStatisticsService } from 'services/usage-statistics';
export { UserService } from 'services/user';
export { VideoService } from 'services/video';
export { VideoEncodingOptimizationService } from 'services/video-encoding-optimizations';
export { VideoSettingsService } from 'services/video-settings';
export { VirtualWebcamService } from 'services/virtual-webcam';
export { WebsocketService } from 'services/websocket';
export { WidgetSource, WidgetsService } from 'services/widgets';
export {
  AlertBoxService,
  BitGoalService,
  CharityGoalService,
  ChatHighlightService,
  CreditsService,
  DonationGoalService,
  DonationTickerService,
  EmoteWallService,
  EventListService,
  FollowerGoalService,
  MediaShareService,
  PollService,
  SpinWheelService,
  SponsorBannerService,
  StarsGoalService,
  StreamBossService,
  SubGoalService,
  SubscriberGoalService,
  SuperchatGoalService,
  SupporterGoalService,
  TipJarService,
} from 'services/widgets/settings';
export { WindowsService } from 'services/windows';
