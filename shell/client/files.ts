import type { FileDialog } from '../types';
import { getIpc } from './ipc';

export type { FileDialog };

/** The first part of the path under which the page server offers local files. */
export const localFileRoute = '/local/';

/** The desktop's own dialog, over the calling window or the main one. Empty when the user cancels. */
export const chooseFiles = (dialog: FileDialog) =>
  getIpc().invoke<string[]>('choose-files', dialog);

/** As `chooseFiles`, for one file or folder. Nothing when the user cancels. */
export async function chooseFile(dialog: FileDialog): Promise<string | undefined> {
  return (await chooseFiles(dialog))[0];
}

/** Opens a folder, or the folder of a file with the file selected. */
export const showInFileManager = (path: string) => getIpc().send('show-in-file-manager', path);

/** Where pages find a picture, sound or video file. A query or a time range may be appended. */
export const getLocalFileAddress = (path: string) => localFileRoute + encodeURIComponent(path);

/** Pages can't see where a file lies. The main process finds it in this list of theirs. */
export const heldFiles = 'filesToFind';

/** The paths of files that were dropped onto the page, in their order. Not every file has one. */
export async function getFilePaths(files: Iterable<File>): Promise<string[]> {
  const page = globalThis as { [heldFiles]?: Record<string, File> };
  page[heldFiles] ??= {};
  const held = page[heldFiles];
  const paths = await Promise.all(
    [...files].map(file => {
      const key = crypto.randomUUID();
      held[key] = file;
      return getIpc()
        .invoke<string>('find-file', key)
        .finally(() => delete held[key]);
    }),
  );
  return paths.filter(Boolean);
}
