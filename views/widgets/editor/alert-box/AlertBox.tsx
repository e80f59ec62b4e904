/*
 * Puts together the alert box screen: the list of alerts on the left, the layout as a slot, and
 * sections that depend on what is selected. It creates the alert box module on top of the widget
 * settings, and the list and the sections then reach that module through the same hook without
 * arguments. With "general" selected the inputs are those of the whole widget, otherwise those of
 * one variation.
 */
import { $t } from 'services/i18n';
import { EAvailableFeatures } from 'services/incremental-rollout';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { InfoBanner } from 'views/shared/InfoBanner';
import { AlertLayoutInput } from '../../common/LayoutInput';
import { variationCode } from '../code/code-places';
import { type Section, sourceSection } from '../Sidebar';
import { WidgetEditor } from '../WidgetEditor';
import { useWidgetSettings } from '../widget-settings';
import { AlertList } from './AlertList';
import { useAlertBoxEditor } from './alert-box-editor';
import * as sections from './sections';

/**
 * Kinds whose default variation has the alert section too. Other kinds get it on further
 * variations alone, where there is a condition to edit.
 */
const HAS_ALERT_SETTINGS = ['donations', 'bits', 'effects', 'raids', 'stickers'];
const HAS_DONOR_MESSAGE = [
  ...['donations', 'bits', 'subs', 'merch', 'patreon', 'extraLife'],
  ...['donordrive', 'justGiving', 'tiltify', 'treat', 'stars'],
];

const globalSections = (): Section[] => [
  { label: $t('General Settings'), content: <sections.General /> },
  { label: $t('Moderator Tools'), content: <sections.Moderation /> },
  sourceSection(),
];

/**
 * For example, the default variation of "raids" gets title, media, animation and alert, while that
 * of "merch" gets the message in place of the alert. A second variation of "merch" has all five.
 */
function variationSections(kind: string, isDefault: boolean): Section[] {
  const message = {
    label: kind === 'subs' ? $t('Resub Message') : $t('Donor Message'),
    content: <sections.Message />,
  };
  const alert = { label: $t('Alert Settings'), content: <sections.Alert /> };
  return [
    { label: $t('Title Message'), content: <sections.Title /> },
    { label: $t('Media'), content: <sections.Media /> },
    { label: $t('Animation'), content: <sections.Animation /> },
    ...(HAS_DONOR_MESSAGE.includes(kind) ? [message] : []),
    ...(HAS_ALERT_SETTINGS.includes(kind) || !isDefault ? [alert] : []),
  ];
}

function ShortWindowOffer() {
  const { sourceId } = useWidgetSettings();
  const { CustomizationService, IncrementalRolloutService, SourcesService } = Services;
  const isOffered = useStoreState(() =>
    IncrementalRolloutService.views.featureIsEnabled(EAvailableFeatures.modernWidgets),
  );
  function switchToNewAlertboxUI() {
    CustomizationService.actions.setSettings({ legacyAlertbox: false });
    SourcesService.actions.showSourceProperties(sourceId);
  }
  // The hook above has to run on each render, so this return comes after it.
  if (!isOffered) return null;
  return (
    <InfoBanner
      message={$t('Try the new simplified AlertBox settings')}
      onClick={switchToNewAlertboxUI}
    />
  );
}

export function AlertBox() {
  const editor = useWidgetSettings();
  // Passing the settings in creates the module, so this call must stay in the component above
  // `AlertList` and the sections, which call the hook with nothing.
  const { selectedAlert, selectedId, isDefault, designPath } = useAlertBoxEditor(editor);
  const isGeneral = selectedAlert === 'general';
  // For the default variation of "bits" the path is bits, variations, default-bits, settings,
  // layout. The global layout lies at the root of the settings.
  const layoutPath = isGeneral ? ['layout'] : [...designPath, 'layout'];
  const layout = (
    <AlertLayoutInput
      nolabel
      aria-label={$t('Layout')}
      value={editor.read<string>(...layoutPath)}
      onChange={value => editor.write(layoutPath, value)}
    />
  );
  // Null removes the code tab for the global settings; leaving `code` out would bring up the code
  // of the whole widget instead.
  return (
    <WidgetEditor
      {...{ selectedAlert, selectedId }}
      navItems={isGeneral ? globalSections() : variationSections(selectedAlert, isDefault)}
      slots={[{ label: $t('Layout'), content: layout }]}
      code={isGeneral ? null : variationCode(designPath)}
      leftbar={<AlertList />}
      banner={<ShortWindowOffer />}
    />
  );
}
