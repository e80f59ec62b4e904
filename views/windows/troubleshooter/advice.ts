import { $t } from 'services/i18n';
import type { IssueCode } from 'services/troubleshooter';

export interface Advice {
  /** The time at which it happened completes the sentence. */
  detection: string;
  explanation: string[];
  remedies: string[];
}

const closeOtherPrograms = () =>
  $t("Ensure that you don't have any other applications open that are heavy on your CPU");
const enablePerformanceMode = () => $t('Enable performance mode in the Editor context menu');

export const getAdvice = (): Record<IssueCode, Advice> => ({
  FRAMES_DROPPED: {
    detection: $t(' Quillmarch has detected dropped frames'),
    explanation: [
      $t(
        ' Some frames have not been uploaded. This problem is usually related to a poor network connection.',
      ),
    ],
    remedies: [
      $t('Check the health of your Internet connection'),
      $t('Change your ingest server'),
      $t('If none of these worked, lower your bitrate'),
    ],
  },
  FRAMES_SKIPPED: {
    detection: $t('Quillmarch has detected skipped frames'),
    explanation: [
      $t('Some frames have not been encoded.'),
      $t('This problem is usually due to high CPU usage or unsuitable encoder settings.'),
    ],
    remedies: [
      $t('Lower your encoder settings (preset)'),
      closeOtherPrograms(),
      enablePerformanceMode(),
    ],
  },
  FRAMES_LAGGED: {
    detection: $t('Quillmarch has detected lagged frames'),
    explanation: [
      $t('Some frames took too long to get rendered.'),
      $t('Usually the problem is related to your game using up too many GPU resources.'),
      $t('When this happens, Quillmarch does not have any resources left over to render frames.'),
    ],
    remedies: [
      $t('Cap your in-game framerate'),
      $t('Enable VSync in your game'),
      $t('Disable FreeSync or GSync in your Driver'),
      $t('Lower graphics settings until you stop lagging frames'),
      $t(
        'Disable hardware decoding under any media sources(This will slightly increase cpu over gpu)',
      ),
    ],
  },
  HIGH_CPU_USAGE: {
    detection: $t('Quillmarch has detected high CPU usage in Dual Output mode'),
    explanation: [
      $t('System resource overuse.'),
      $t('To mitigate hide one of outputs or right click in editor to enable Performance Mode.'),
      $t(
        'This problem could also be due to high CPU usage from other applications or unsuitable encoder settings.',
      ),
      $t('When this happens, Quillmarch does not have any resources left over.'),
    ],
    remedies: [
      enablePerformanceMode(),
      $t("Hide one or both of the displays in Editor's Scene section"),
      closeOtherPrograms(),
    ],
  },
});
