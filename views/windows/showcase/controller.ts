/*
 * Holds the state behind the showcase and turns the inspected candidate into a request to add a
 * source. Creating a controller fixes the engine's types and the sources on offer, while widgets
 * and apps are computed again at each `getOffer`. Views write the inspected key and app ids with
 * `inspectSource` and compare candidates against them through `useIsInspected`.
 * `selectInspectedSource` reads the same three values, and each branch that adds something ends in
 * `selectSource`.
 */
import { createContext } from 'react';
import { EAvailableFeatures } from 'services/incremental-rollout';
import type { WidgetType } from 'services/widgets';
import { getStartRecord } from 'shell/client/ipc';
import { Services } from 'views/services';
import { initStore, useController } from 'views/store';
import { type Candidate, getWidgetType, offerSources, offerWidgets } from './catalogue';
import type { Offer } from './sections';

const isMac = () => getStartRecord().platform === 'darwin';

function hasGuests() {
  const { IncrementalRolloutService, UserService } = Services;
  const features = [EAvailableFeatures.guestCamBeta, EAvailableFeatures.guestCamProduction];
  return (
    UserService.views.isLoggedIn &&
    features.some(feature => IncrementalRolloutService.views.featureIsEnabled(feature))
  );
}

/** What the showcase offers, which of it the user looks at, and the way on to adding it. */
export class SourceShowcaseController {
  /**
   * The three values form one identity: sources of apps all share the key "app_source", so only
   * the ids tell them apart.
   */
  readonly store = initStore({
    inspectedSource: Services.UserService.views.isLoggedIn ? 'AlertBox' : 'ffmpeg_source',
    inspectedAppId: '',
    inspectedAppSourceId: '',
  });

  /**
   * Must stand before `sources`, whose initializer reads it, since fields are initialized in the
   * order in which they are written.
   */
  private readonly types = Services.SourcesService.getAvailableSourcesTypes();
  private readonly sources = offerSources({
    types: this.types,
    isMac: isMac(),
    hasGuests: hasGuests(),
    sceneCount: Services.ScenesService.views.scenes.length,
    designerMode: Services.CustomizationService.state.designerMode,
  });

  /**
   * One entry per source, not per app: an app with two sources gives two entries with the same
   * `appId`, and one whose manifest lists none gives nothing.
   */
  get availableAppSources() {
    return Services.PlatformAppsService.views.enabledApps.flatMap(({ id: appId, manifest }) =>
      (manifest.sources ?? []).map(source => ({ source, appId })),
    );
  }

  getOffer(): Offer {
    const { views, platformType } = Services.UserService;
    const apps = this.availableAppSources.map(
      ({ appId, source: { id, name, about } }): Candidate => ({
        key: 'app_source',
        appId,
        appSourceId: id,
        name,
        description: about?.description ?? '',
        supportList: about?.bullets ?? undefined,
        demoFilename: about?.bannerImage,
      }),
    );
    // The two values differ for the view: null leads to the request to log in, while an empty list
    // drops the Widgets tab and its section.
    const whileLoggedOut = views.hasNoService ? [] : null;
    const widgets = views.isLoggedIn
      ? offerWidgets(platformType, views.linkedPlatforms)
      : whileLoggedOut;
    return { sources: this.sources, widgets, apps };
  }

  /**
   * The defaults clear the ids of an app inspected before. If they stayed, a plain source
   * inspected next would not match in `useIsInspected`.
   */
  inspectSource(key: string, appId = '', appSourceId = '') {
    this.store.setState({
      inspectedSource: key,
      inspectedAppId: appId,
      inspectedAppSourceId: appSourceId,
    });
  }

  selectInspectedSource() {
    const { inspectedSource: key, inspectedAppId, inspectedAppSourceId } = this.store;
    const widgetType = getWidgetType(key);
    // Compared with undefined and not tested for truth, because a member of a numeric enum can be
    // 0.
    if (widgetType !== undefined) return this.selectWidget(widgetType);
    switch (key) {
      case 'tallyline':
        return this.selectTallyline();
      case 'replay':
        return this.selectSource('ffmpeg_source', { propertiesManager: 'replay' });
      case 'icon_library':
        return this.selectSource('image_source', { propertiesManager: 'iconLibrary' });
      case 'app_source':
        return this.selectAppSource(inspectedAppId, inspectedAppSourceId);
      default:
        // Any other key is added as it is, but only if the engine has that type; otherwise nothing
        // happens.
        if (this.types.includes(key)) this.selectSource(key);
    }
  }

  /** All options but `propertiesManager` are the settings of that manager. */
  selectSource(
    type: string,
    options: { propertiesManager?: string; [name: string]: unknown } = {},
  ) {
    // For `{ propertiesManager: 'widget', widgetType }` the manager is 'widget' and its settings
    // are `{ widgetType }`. Without options the manager is 'default' and the settings are an empty
    // object.
    const { propertiesManager = 'default', ...propertiesManagerSettings } = options;
    Services.SourcesService.actions.showAddSource(type, {
      propertiesManager,
      propertiesManagerSettings,
    });
  }

  selectWidget(widgetType: WidgetType) {
    this.selectSource('browser_source', { propertiesManager: 'widget', widgetType });
  }

  selectTallyline() {
    // GDI+ belongs to Windows, so macOS needs the FreeType source for the same text.
    const type = isMac() ? 'text_ft2_source' : 'text_gdiplus';
    this.selectSource(type, { propertiesManager: 'tallylines' });
  }

  selectAppSource(appId: string, appSourceId: string) {
    this.selectSource('browser_source', { propertiesManager: 'platformApp', appId, appSourceId });
  }
}

export const SourceShowcaseControllerCtx = createContext<SourceShowcaseController | null>(null);

export const useSourceShowcaseSettings = () => useController(SourceShowcaseControllerCtx);

/** Renders the view again when another candidate is inspected. */
export function useIsInspected(): (candidate: Candidate) => boolean {
  // Ids that a candidate lacks get the same default as in `inspectSource`, so sources and widgets
  // match by key alone, and those of apps need all three values to agree.
  const { store } = useSourceShowcaseSettings();
  const { inspectedSource, inspectedAppId, inspectedAppSourceId } = store.useState(state => state);
  return ({ key, appId = '', appSourceId = '' }) =>
    key === inspectedSource && appId === inspectedAppId && appSourceId === inspectedAppSourceId;
}
