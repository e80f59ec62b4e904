/*
 * Builds the table for the short settings window: for each kind it covers, the API settings, the
 * place of a new widget and the size of the window. `getWidgetsConfig` starts from the general API
 * settings and the kind's definition, then lays the kind's own exceptions over them.
 */
import { AnchorPoint } from 'util/scalable-rectangle';
import { getWidgetApi, type WidgetApiSettings } from './widget-apis';
import {
  addressOn,
  place,
  WidgetDefinitions,
  type WidgetPlacement,
  WidgetType,
} from './widgets-data';

/** Of a kind that the short settings window edits. */
export interface WidgetConfig extends WidgetApiSettings {
  /** It counts more than the place in the kind's definition. */
  defaultTransform: WidgetPlacement;
  settingsWindowSize: { width: number; height: number };
  useNewWidgetAPI?: boolean;
}

export function getWidgetsConfig(
  host: string,
  token: string,
  widgetsWithNewAPI: WidgetType[] = [],
): Partial<Record<WidgetType, WidgetConfig>> {
  const configure = (
    type: WidgetType,
    width: number,
    height: number,
    more?: Partial<WidgetConfig>,
  ) => {
    // Without `testers` the result asks for no test menu in the editor.
    const { testers: _, ...api } = getWidgetApi(type, host, token);
    const page = WidgetDefinitions[type];
    const defaultTransform = place(page.width, page.height, page.anchor);
    // `more` comes last and replaces whole fields: the alert box loses the custom fields that its
    // API settings allow, and the emote wall moves from the center to the north-west.
    return { [type]: { ...api, defaultTransform, settingsWindowSize: { width, height }, ...more } };
  };
  // Fetching and saving share this address. The page and the socket event stay as `getWidgetApi`
  // gives them.
  const newChatAddress = addressOn(host, '/api/v5/widgets/desktop/chat-box');
  const newChat = {
    useNewWidgetAPI: true,
    dataFetchUrl: newChatAddress,
    settingsSaveUrl: newChatAddress,
  };
  return {
    ...configure(WidgetType.AlertBox, 850, 940, { customFieldsAllowed: false }),
    ...configure(WidgetType.ViewerCount, 600, 900),
    ...configure(WidgetType.GameWidget, 850, 700),
    ...configure(WidgetType.EmoteWall, 600, 900, {
      defaultTransform: place(1280, 720, AnchorPoint.NorthWest),
    }),
    ...configure(
      WidgetType.ChatBox,
      850,
      700,
      widgetsWithNewAPI.includes(WidgetType.ChatBox) ? newChat : {},
    ),
    ...configure(WidgetType.DonationTicker, 600, 900),
    ...configure(WidgetType.CustomWidget, 850, 700),
  };
}
