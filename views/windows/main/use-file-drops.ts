/*
 * Turns files dropped anywhere on the window into sources of the active scene. The hook listens
 * while it is active, turns empty drops away, and passes the rest on to be resolved to paths,
 * confirmed if there may be many, and added by an editor command.
 */
import { useEffect } from 'react';
import { $t } from 'services/i18n';
import { getFilePaths } from 'shell/client/files';
import { Services } from 'views/services';
import { refuseEmptyDrop } from 'views/shared/empty-drops';
import { showMessageBox } from 'views/shared/modals';

/**
 * A failed check counts as no directory, so the single path is added without a question.
 */
async function isDirectory(path: string): Promise<boolean> {
  try {
    return await Services.FileManagerService.actions.return.isDirectory(path);
  } catch (error) {
    console.error('Error checking if drop is directory', error);
    return false;
  }
}

async function confirmImport(): Promise<boolean> {
  const button = await showMessageBox({
    type: 'warning',
    message: $t('Are you sure you want to import multiple files?'),
    buttons: [$t('Cancel'), $t('OK')],
    cancelId: 0,
  });
  return button === 1;
}

async function addFiles(files: File[]) {
  // Each new item goes on top, where the first file belongs.
  const paths = (await getFilePaths(files)).reverse();
  if (paths.length === 0) return;
  // One directory may hold many files, so it needs the same consent as several paths. With more
  // than one path the check is skipped.
  const areMany = paths.length > 1 || (await isDirectory(paths[0]));
  if (areMany && !(await confirmImport())) return;
  const { activeSceneId } = Services.ScenesService.views;
  Services.EditorCommandsService.actions.executeCommand('AddFilesCommand', activeSceneId, paths);
}

/** Files that are dropped onto the window become sources of the active scene. */
export function useFileDrops(isActive: boolean) {
  useEffect(() => {
    if (!isActive) return;
    const onDrop = (event: DragEvent) => {
      if (refuseEmptyDrop(event, $t('Add Source'))) return;
      void addFiles([...(event.dataTransfer?.files ?? [])]);
    };
    // In the capture phase the window hears the drop before the elements inside it do. Removal
    // must pass the same flag, or the listener would stay.
    addEventListener('drop', onDrop, true);
    return () => removeEventListener('drop', onDrop, true);
  }, [isActive]);
}
