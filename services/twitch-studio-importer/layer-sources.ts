import type { Settings } from 'obs-api';
import type { SourceAddOptions } from 'services/sources';
import { Utils } from 'services/utils';
import { WidgetType } from 'services/widgets/widgets-data';
import type { Size } from 'util/cover-box';
import type { GraphNode, PluginSettings } from './layouts-file';

interface LayerSource {
  type: string;
  settings?: Settings;
  options?: SourceAddOptions;
  /** Without it, the engine has to find out. */
  size?: Size;
}

const widgetAddresses: [part: string, WidgetType][] = [
  ['firstPartyAlerts', WidgetType.AlertBox],
  ['twitch.tv/layer/chat', WidgetType.ChatBox],
  ['twitch.tv/layer/channelGoal', WidgetType.FollowerGoal],
];

function toColor({ r = 1, g = 1, b = 1, a = 1 }: PluginSettings['color'] = {}) {
  const toByte = (fraction: number) => Math.trunc(255 * fraction);
  return Utils.rgbaToInt(toByte(r), toByte(g), toByte(b), toByte(a));
}

function describePage({ url = '', outputSize: size }: PluginSettings): LayerSource {
  const widgetType = widgetAddresses.find(([part]) => url.includes(part))?.[1];
  const page = { type: 'browser_source', size };
  if (widgetType === undefined) return { ...page, settings: { ...size, url } };
  // The manager fills in the address of the user's own widget.
  const options = { propertiesManager: 'widget', propertiesManagerSettings: { widgetType } };
  return { ...page, settings: { ...size, url: '' }, options };
}

/** The source that shows what the node does; nothing for a kind that we don't have. */
export function describeSource(node: GraphNode, canvas: Size): LayerSource | undefined {
  const { pluginSettings = {} } = node;
  const { media, font, text = '', outputSize: size, color } = pluginSettings;
  switch (node.pluginId) {
    case 'windowsVideoCapture':
      return { type: 'dshow_input' };
    case 'nativeMedia':
      return media?.type === 'image'
        ? { type: 'image_source', settings: { file: media.filePath } }
        : { type: 'ffmpeg_source', settings: { local_file: media?.filePath } };
    case 'nativeText':
      return {
        type: 'text_gdiplus',
        settings: {
          font: { face: font?.family ?? 'Arial', size: font?.size ?? 40 },
          text,
          extents: true,
          extents_cx: size?.width,
          extents_cy: size?.height,
          color: toColor(color),
        },
      };
    case 'browserSource':
      return describePage(pluginSettings);
    case 'colorInput':
      return { type: 'color_source', settings: { ...size, color: toColor(color) }, size };
    case 'primaryScreenShare':
      return { type: 'screen_capture', size: canvas };
    default:
      return undefined;
  }
}
