import { $t } from 'services/i18n';
import type { Source, SourceAddOptions } from 'services/sources';
import { WidgetDisplayData, type WidgetType } from 'services/widgets';
import { getDefined } from 'util/defined';
import { Services } from 'views/services';

/** The kind of source that the user wants to add. */
export interface SourceRequest {
  sourceType: string;
  sourceAddOptions?: SourceAddOptions;
}

/** What the managers of widgets and of apps' sources keep. */
interface KindSettings {
  widgetType: WidgetType;
  appId: string;
  appSourceId: string;
}

const getKind = ({ sourceAddOptions: options }: SourceRequest) => ({
  propertiesManager: options?.propertiesManager,
  ...(options?.propertiesManagerSettings as unknown as KindSettings),
});

/** The sources of that kind which exist already. A scene is never offered to itself. */
export function findCandidates(request: SourceRequest): Source[] {
  const { SourcesService, ScenesService } = Services;
  const kind = getKind(request);
  if (!kind.propertiesManager) return [];
  const isTallyline = kind.propertiesManager === 'tallylines' || undefined;
  const details = { ...kind, type: request.sourceType, isTallyline };
  const { activeSceneId } = ScenesService.views;
  return SourcesService.views.sources.filter(
    source => source.isSameType(details) && source.sourceId !== activeSceneId,
  );
}

export function proposeName(request: SourceRequest): string {
  const { SourcesService, PlatformAppsService, UserService } = Services;
  const { propertiesManager, widgetType, appId, appSourceId } = getKind(request);
  const unique = (name = '') => SourcesService.views.suggestName(name);
  switch (propertiesManager) {
    case 'replay':
      return $t('Instant Replay');
    case 'tallylines':
      return $t('Tallyline');
    case 'iconLibrary':
      return $t('Custom Icon');
    case 'widget':
      return unique(WidgetDisplayData(UserService.platformType)[widgetType]?.name);
    case 'platformApp':
      return unique(PlatformAppsService.views.getAppSource(appId, appSourceId)?.name);
    default: {
      const types = SourcesService.getAvailableSourcesTypesList();
      return unique(types.find(({ value }) => value === request.sourceType)?.description);
    }
  }
}

/** With an item in the scene. Rejects with the reason when there is none. */
export async function createSource(request: SourceRequest, name: string, sceneId: string) {
  const { EditorCommandsService, PlatformAppsService, WidgetsService } = Services;
  const { sourceType, sourceAddOptions = { propertiesManagerSettings: {} } } = request;
  const { propertiesManager, widgetType, appId, appSourceId } = getKind(request);
  if (propertiesManager === 'widget') {
    const item = await WidgetsService.actions.return.createWidget(widgetType, name);
    if (!item) throw new Error($t('You must be logged in to use Widgets'));
    return getDefined(item.getSource());
  }
  const settings =
    propertiesManager === 'platformApp'
      ? await PlatformAppsService.actions.return.getAppSourceSize(appId, appSourceId)
      : {};
  const item = await EditorCommandsService.actions.return.executeCommand(
    'CreateNewItemCommand',
    sceneId,
    name,
    sourceType,
    settings,
    { sourceAddOptions, display: 'horizontal' },
  );
  return getDefined(item.getSource());
}

/** Puts what a new source needs next into the dialog window. */
export function showNextStep(source: Source) {
  const { AudioService, SourcesService, WindowsService } = Services;
  if (!source.hasProps()) WindowsService.actions.closeChildWindow();
  else if (source.video) SourcesService.actions.showSourceProperties(source.sourceId);
  else AudioService.actions.showAdvancedSettings(source.sourceId);
}
