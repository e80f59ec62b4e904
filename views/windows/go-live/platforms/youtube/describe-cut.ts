import { $t } from 'services/i18n';
import { descriptionBytes, toYoutubeDescription } from 'services/platforms/youtube/texts';

/** Where YouTube ends a description that is too long for it. */
export function describeCut(description = '') {
  const taken = toYoutubeDescription(description);
  if (taken.length === description.length) return undefined;
  return $t('Too long for YouTube, which takes %{bytes} bytes. There it ends with "%{end}".', {
    bytes: descriptionBytes,
    end: `…${[...taken.trimEnd()].slice(-20).join('')}`,
  });
}
