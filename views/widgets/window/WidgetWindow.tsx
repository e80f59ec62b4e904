import type { WidgetType } from 'services/widgets/widgets-data';
import { getDefined } from 'util/defined';
import { useSubscription } from 'views/hooks/timing';
import { useCloseOnSourceRemoval } from 'views/hooks/use-close-on-source-removal';
import { useChildWindowParams } from 'views/hooks/use-window-params';
import { Services } from 'views/services';
import { widgetKinds } from '../kinds';
import { useWidgetRoot } from './widget-module';

interface Params {
  sourceId: string;
  widgetType: keyof typeof WidgetType;
}

/** The short settings window of a widget. */
export default function WidgetWindow() {
  const { sourceId, widgetType } = useChildWindowParams<Params>();
  const { View, Module } = getDefined(widgetKinds[widgetType]);
  const { reload } = useWidgetRoot(Module, { sourceId });
  useSubscription(Services.WidgetsService.settingsInvalidated, () => void reload());
  useCloseOnSourceRemoval(sourceId);
  return <View />;
}
