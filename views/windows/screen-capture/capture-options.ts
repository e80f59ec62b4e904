import { $t } from 'services/i18n';
import { getCaptureSources } from 'shell/client/capturer';
import { Services } from 'views/services';

export interface CaptureOption {
  type: 'game' | 'screen' | 'window';
  description: string;
  /** For the setting `capture_source_list`. */
  value: string;
  thumbnail?: string;
  /** Of the window's program. */
  icon?: string;
}

/** The game, then the screens, then the windows. Rejects without a display. */
export async function loadCaptureOptions(): Promise<CaptureOption[]> {
  const windows = await getCaptureSources({ types: ['window'], fetchWindowIcons: true });
  const screens = await getCaptureSources({ types: ['screen'] });
  const displays = await Services.WindowsService.actions.return.getDisplays();
  return [
    { type: 'game', description: $t('Automatic'), value: 'game:1' },
    ...displays.map(({ id }, index) => {
      const screen = screens.find(screen => screen.display_id === String(id));
      return {
        type: 'screen' as const,
        description: `Screen ${index + 1}`,
        value: screen?.id ?? `monitor:${index}`,
        thumbnail: screen?.thumbnail,
      };
    }),
    ...windows.map(({ id, name, thumbnail, appIcon }) => ({
      type: 'window' as const,
      description: name,
      value: id,
      thumbnail,
      icon: appIcon,
    })),
  ];
}
