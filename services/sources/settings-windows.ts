import { Inject } from 'services/core';
import type { CustomizationService } from 'services/customization';
import { $t } from 'services/i18n';
import { EAvailableFeatures, type IncrementalRolloutService } from 'services/incremental-rollout';
import type { NavigationService } from 'services/navigation';
import type { PlatformAppsService } from 'services/platform-apps';
import type { UserService } from 'services/user';
import type { WidgetsService } from 'services/widgets';
import { WidgetDisplayData } from 'services/widgets/widget-display-data';
import type { WidgetName, WidgetType } from 'services/widgets/widgets-data';
import type { WindowsService } from 'services/windows';
import type { WindowView } from 'services/windows/view-names';
import { getDefined } from 'util/defined';
import { withoutGaps } from 'util/records';
import type { SourceState } from './records';
import { SourceDisplayData } from './source-display-data';

/** These have a form of their own; all others get the one that the engine describes. */
const typesWithOwnForm = [
  'color_source',
  'browser_source',
  'ffmpeg_source',
  'game_capture',
  'dshow_input',
  'openvr_capture',
];

/** Only "WidgetWindow" edits these kinds of widgets; each of the others has a window of its name. */
const withoutOwnWindow = [
  'ChatBox',
  'DonationTicker',
  'EmoteWall',
  'ViewerCount',
  'GameWidget',
  'CustomWidget',
] as const satisfies WidgetName[];

export type WidgetWithOwnWindow = Exclude<WidgetName, (typeof withoutOwnWindow)[number]>;

const hasOwnWindow = (name: WidgetName): name is WidgetWithOwnWindow =>
  !withoutOwnWindow.some(other => other === name);

const usualSize = { width: 600, height: 800 };

const titleFor = (sourceName: string) => $t('Settings for %{sourceName}', { sourceName });

function getKindName({ type, propertiesManagerType, name }: SourceState): string {
  if (propertiesManagerType === 'replay') return $t('Instant Replay');
  if (propertiesManagerType === 'tallylines') return $t('Tallyline');
  // An app can make a source of any type.
  return SourceDisplayData()[type]?.name ?? name;
}

/** Opens the window in which the settings of a source are edited: each kind has its own. */
export class SettingsWindows {
  @Inject() private windowsService!: WindowsService;
  @Inject() private userService!: UserService;
  @Inject() private widgetsService!: WidgetsService;
  @Inject() private customizationService!: CustomizationService;
  @Inject() private incrementalRolloutService!: IncrementalRolloutService;
  @Inject() private platformAppsService!: PlatformAppsService;
  @Inject() private navigationService!: NavigationService;

  showFitting(source: SourceState) {
    const { type, propertiesManagerType: manager } = source;
    if (type === 'screen_capture') return this.showScreenCapture(source);
    if (type === 'mediasoupconnector') return this.showGuestCam(source);
    if (manager === 'widget') return this.showWidget(source);
    if (manager === 'platformApp') return this.showPlatformApp(source);
    if (manager === 'iconLibrary') return this.showIconLibrary(source);
    const hasOwnForm = manager === 'default' && typesWithOwnForm.includes(type);
    this.show(hasOwnForm ? 'SourceProperties' : 'SourcePropertiesDeprecated', source);
  }

  showScreenCapture(source: SourceState) {
    this.show('ScreenCaptureProperties', source, { width: 690, height: 800 });
  }

  showIconLibrary(source: SourceState) {
    this.show('IconLibraryProperties', source, { width: 400, height: 600 });
  }

  showGuestCam(source?: SourceState | null) {
    this.windowsService.showWindow({
      componentName: 'GuestCamProperties',
      title: $t('Pairview Properties'),
      queryParams: withoutGaps({ sourceId: source?.sourceId }),
      size: { width: 850, height: 660 },
    });
  }

  /** The settings of widgets lie in the user's account. */
  showWidget({ sourceId, propertiesManagerSettings }: SourceState) {
    if (!this.userService.isLoggedIn) return;
    const platform = getDefined(this.userService.platformType);
    const type = propertiesManagerSettings.widgetType as WidgetType;
    const name = this.widgetsService.getWidgetComponent(type);
    if (!name) return;
    const componentName = this.findWidgetWindow(name);
    this.windowsService.showWindow({
      componentName,
      title: titleFor(WidgetDisplayData(platform)[type]?.name ?? name),
      queryParams: { sourceId, widgetType: name },
      size:
        componentName === 'WidgetWindow'
          ? (this.widgetsService.widgetsConfig[type]?.settingsWindowSize ?? usualSize)
          : { width: 920, height: 1024 },
    });
  }

  /** An app can want its own page of the main window for that. */
  showPlatformApp(source: SourceState) {
    const { appId, appSourceId } = source.propertiesManagerSettings;
    const { views } = this.platformAppsService;
    const entry = views.getAppSource(String(appId), String(appSourceId));
    // A disabled app has no page.
    const isRunning = views.getApp(String(appId))?.enabled;
    if (!isRunning || !entry?.redirectPropertiesToTopNavSlot) {
      return this.show('SourcePropertiesDeprecated', source);
    }
    this.navigationService.navigate('PlatformAppMainPage', { appId, sourceId: source.sourceId });
    void this.windowsService.closeChildWindow();
  }

  private findWidgetWindow(name: WidgetName): WindowView {
    if (!hasOwnWindow(name)) return 'WidgetWindow';
    // Only the alert box has both windows.
    const isModern =
      name === 'AlertBox' &&
      !this.customizationService.state.legacyAlertbox &&
      this.incrementalRolloutService.views.featureIsEnabled(EAvailableFeatures.modernWidgets);
    return isModern ? 'WidgetWindow' : name;
  }

  private show(componentName: WindowView, source: SourceState, size = usualSize) {
    this.windowsService.showWindow({
      componentName,
      title: titleFor(getKindName(source)),
      queryParams: { sourceId: source.sourceId },
      size,
    });
  }
}
