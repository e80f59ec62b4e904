import type { ComponentType } from 'react';
import type { AppPage, PageParams } from 'services/navigation';
import type { SourcePanel, WindowView } from 'services/windows/view-names';
import Loader from 'views/pages/Loader';
import Studio from 'views/pages/Studio';
import NotificationsArea from 'views/root/footer/NotificationsArea';
import StartStreamingButton from 'views/root/footer/StartStreamingButton';
import StudioFooter from 'views/root/footer/StudioFooter';
import TestWidgets from 'views/root/footer/TestWidgets';
import SideNav from 'views/root/side-nav/SideNav';
import StudioEditor from 'views/root/studio-editor/StudioEditor';
import TitleBar from 'views/root/TitleBar';
import Blank from 'views/shared/Blank';
import BrowserView from 'views/shared/BrowserView';
import Display from 'views/shared/Display';
import PerformanceMetrics from 'views/shared/PerformanceMetrics';
import PlatformLogo from 'views/shared/PlatformLogo';

/** The window frames and the editor: they come with a window's first scripts. */
export const firstViews = {
  Blank,
  BrowserView,
  Display,
  Loader,
  PerformanceMetrics,
  PlatformLogo,
  NotificationsArea,
  SideNav,
  StartStreamingButton,
  Studio,
  StudioEditor,
  StudioFooter,
  TestWidgets,
  TitleBar,
} satisfies Record<string, ComponentType<never>>;

type LoadView = () => Promise<{ default: ComponentType<never> }>;

const fullEditor = () => import('views/widgets/editor/FullEditor');

/** What makes such a view another one. Without an entry, any change of its data does. */
export const identities: Record<string, ((props: { params: PageParams }) => unknown) | undefined> =
  {
    // The page goes on, with what was typed, and hears from the app's API where it is led.
    PlatformAppMainPage: ({ params }) => params.appId,
  };

/** Every other view that a window, a page or a service names. Each loads when it is first shown. */
export const components = {
  AddSource: () => import('views/windows/add-source/AddSource'),
  AdvancedAudio: () => import('views/windows/advanced-audio/AdvancedAudio'),
  AdvancedStatistics: () => import('views/windows/statistics/AdvancedStatistics'),
  AlertboxLibrary: () => import('views/pages/store/AlertboxLibrary'),
  BrowseOverlays: () => import('views/pages/store/BrowseOverlays'),
  BrowserSourceInteraction: () => import('views/windows/interaction/BrowserSourceInteraction'),
  Chat: () => import('views/root/live-dock/Chat'),
  CustomCodeWindow: () => import('views/widgets/code-window/CustomCodeWindow'),
  EditStreamWindow: () => import('views/windows/go-live/EditStreamWindow'),
  EditTransform: () => import('views/windows/edit-transform/EditTransform'),
  EventFilterMenu: () => import('views/windows/recent-events/EventFilterMenu'),
  GameOverlayEventFeed: () => import('views/windows/recent-events/GameOverlayEventFeed'),
  FFZSettings: () => import('views/windows/FFZSettings'),
  GoLiveWindow: () => import('views/windows/go-live/GoLiveWindow'),
  Grow: () => import('views/pages/grow/Grow'),
  Highlighter: () => import('views/pages/highlighter/Highlighter'),
  GuestCamProperties: () => import('views/windows/guest-cam/GuestCamProperties'),
  IconLibraryProperties: () => import('views/windows/icon-library/IconLibraryProperties'),
  LayersDemo: () => import('views/windows/LayersDemo'),
  LayoutEditor: () => import('views/pages/layout-editor/LayoutEditor'),
  LiveDock: () => import('views/root/live-dock/LiveDock'),
  ManageSceneCollections: () => import('views/windows/scene-collections/ManageSceneCollections'),
  MediaGallery: () => import('views/windows/media-gallery/MediaGallery'),
  MultistreamChatInfo: () => import('views/windows/go-live/MultistreamChatInfo'),
  NameFolder: () => import('views/windows/names/NameFolder'),
  NameScene: () => import('views/windows/names/NameScene'),
  NotificationsAndNews: () => import('views/windows/notifications/NotificationsAndNews'),
  Onboarding: () => import('views/pages/onboarding/Onboarding'),
  OverlayPlaceholder: () => import('views/windows/OverlayPlaceholder'),
  PatchNotes: () => import('views/pages/PatchNotes'),
  PlatformAppDisplay: () => import('views/platform-apps/PlatformAppDisplay'),
  PlatformAppMainPage: () => import('views/platform-apps/PlatformAppMainPage'),
  PlatformAppPageView: () => import('views/platform-apps/PlatformAppPageView'),
  PlatformAppPopOut: () => import('views/platform-apps/PlatformAppPopOut'),
  PlatformAppProperties: () => import('views/platform-apps/PlatformAppProperties'),
  PlatformAppStore: () => import('views/pages/store/PlatformAppStore'),
  PlatformMerge: () => import('views/pages/PlatformMerge'),
  Projector: () => import('views/windows/projector/Projector'),
  RecordingHistory: () => import('views/pages/recordings/RecordingHistory'),
  RecentEvents: () => import('views/windows/recent-events/RecentEventsWindow'),
  RenameSource: () => import('views/windows/names/RenameSource'),
  SafeMode: () => import('views/windows/recent-events/SafeMode'),
  SceneTransitions: () => import('views/windows/scene-transitions/SceneTransitions'),
  ScreenCaptureProperties: () => import('views/windows/screen-capture/ScreenCaptureProperties'),
  Settings: () => import('views/windows/settings/Settings'),
  SharedComponentsLibrary: () => import('views/windows/gallery/SharedComponentsLibrary'),
  SourceFilters: () => import('views/windows/source-filters/SourceFilters'),
  SourceProperties: () => import('views/windows/source-properties/SourceProperties'),
  SourcePropertiesDeprecated: () => import('views/windows/source-properties/SourceProperties'),
  SourceShowcase: () => import('views/windows/showcase/SourcesShowcase'),
  StreamScheduler: () => import('views/pages/stream-scheduler/StreamScheduler'),
  TallylineProperties: () =>
    import('views/windows/source-properties/tallyline/TallylineProperties'),
  ThemeAudit: () => import('views/pages/theme-audit/ThemeAudit'),
  Troubleshooter: () => import('views/windows/troubleshooter/Troubleshooter'),
  WidgetWindow: () => import('views/widgets/window/WidgetWindow'),

  // By the kind of widget.
  AlertBox: fullEditor,
  BitGoal: fullEditor,
  CharityGoal: fullEditor,
  ChatHighlight: fullEditor,
  Credits: fullEditor,
  DonationGoal: fullEditor,
  EventList: fullEditor,
  FollowerGoal: fullEditor,
  MediaShare: fullEditor,
  Poll: fullEditor,
  SpinWheel: fullEditor,
  SponsorBanner: fullEditor,
  StarsGoal: fullEditor,
  StreamBoss: fullEditor,
  SubGoal: fullEditor,
  SubscriberGoal: fullEditor,
  SuperchatGoal: fullEditor,
  SupporterGoal: fullEditor,
  TipJar: fullEditor,
} satisfies Record<string, LoadView> &
  Record<WindowView | SourcePanel | Exclude<AppPage, keyof typeof firstViews>, LoadView>;
