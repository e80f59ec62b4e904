import type { ComponentType } from 'react';
import type { WidgetType } from 'services/widgets/widgets-data';
import { AlertBox } from '../alert-box/AlertBox';
import { AlertBoxModule } from '../alert-box/alert-box-module';
import { WidgetLayout } from '../window/WidgetLayout';
import { WidgetModule, type WidgetModuleClass } from '../window/widget-module';
import { ChatBoxModule } from './chat-box';
import { DescribedSettings } from './DescribedSettings';
import { DonationTickerModule } from './donation-ticker';
import { EmoteWallModule } from './emote-wall';
import { GameWidget } from './GameWidget';
import { ViewerCountModule } from './viewer-count';

interface WidgetKind {
  View: ComponentType;
  Module: WidgetModuleClass;
}

/** The kinds that the short window edits. */
export const widgetKinds: Partial<Record<keyof typeof WidgetType, WidgetKind>> = {
  AlertBox: { View: AlertBox, Module: AlertBoxModule },
  ChatBox: { View: DescribedSettings, Module: ChatBoxModule },
  CustomWidget: { View: WidgetLayout, Module: WidgetModule },
  DonationTicker: { View: DescribedSettings, Module: DonationTickerModule },
  EmoteWall: { View: DescribedSettings, Module: EmoteWallModule },
  GameWidget: { View: GameWidget, Module: WidgetModule },
  ViewerCount: { View: DescribedSettings, Module: ViewerCountModule },
};
