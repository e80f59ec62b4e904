import { type HighlighterClip, losesFile } from 'services/highlighter/models';
import { $t } from 'services/i18n';

/** Says how many files a removal of the clips deletes. */
export function DeletedFiles({ clips, streamId }: { clips: HighlighterClip[]; streamId?: string }) {
  const count = clips.filter(clip => losesFile(clip, streamId)).length;
  return (
    <p style={{ margin: 0 }}>
      {count > 0
        ? $t('Files that are deleted from your computer: %{count}', { count })
        : $t('No file is deleted from your computer.')}
    </p>
  );
}
