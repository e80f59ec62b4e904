/*
 * Picks the screen for a widget's kind and opens the settings that this screen works on. The
 * window's parameters give the source id and the kind. The id goes to `useWidgetSettings` here,
 * and the parts of the screen then call that hook without arguments, so this call has to come
 * before they are drawn.
 */
import { App } from 'antd';
import type { ComponentType } from 'react';
import type { WidgetType } from 'services/widgets/widgets-data';
import { useCloseOnSourceRemoval } from 'views/hooks/use-close-on-source-removal';
import { useChildWindowParams } from 'views/hooks/use-window-params';
import { AlertBox } from './alert-box/AlertBox';
import { ChatHighlight } from './screens/ChatHighlight';
import { Credits } from './screens/Credits';
import { EventList } from './screens/EventList';
import { GenericGoal } from './screens/GenericGoal';
import { MediaShare } from './screens/MediaShare';
import { Poll } from './screens/Poll';
import { SpinWheel } from './screens/SpinWheel';
import { SponsorBanner } from './screens/SponsorBanner';
import { StreamBoss } from './screens/StreamBoss';
import { TipJar } from './screens/TipJar';
import { useWidgetSettings } from './widget-settings';

type Kind = keyof typeof WidgetType;

/** Every other kind that comes here is a goal. */
const screens: Partial<Record<Kind, ComponentType>> = {
  AlertBox,
  ChatHighlight,
  Credits,
  EventList,
  MediaShare,
  Poll,
  SpinWheel,
  SponsorBanner,
  StreamBoss,
  TipJar,
};

/** The large settings window of a widget. */
export default function FullEditor() {
  const { sourceId, widgetType } = useChildWindowParams<{ sourceId: string; widgetType: Kind }>();
  const { notification } = App.useApp();
  useWidgetSettings({
    sourceId,
    // Failures share one key, so a new notice takes the place of the one in sight instead of
    // piling up.
    failHandler: title =>
      notification.error({ key: 'widget-failure', title, placement: 'bottom', duration: 3 }),
  });
  useCloseOnSourceRemoval(sourceId);
  // A kind without an entry in `screens` gets the goal screen, so a new kind that is no goal needs
  // its own entry there.
  const Screen = screens[widgetType] ?? GenericGoal;
  return <Screen />;
}
