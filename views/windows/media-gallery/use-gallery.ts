/*
 * Keeps the gallery's state for a view and wraps the service calls that read or change it. Each
 * successful upload or deletion replaces galleryInfo with the service's answer. Failures of the
 * service are logged here and reach the view as a flag, a message or a false result, so callers
 * need no catch of their own.
 */
import { App } from 'antd';
import { useEffect, useState } from 'react';
import { getFailureText } from 'services/api/failure-text';
import { $t } from 'services/i18n';
import type { GalleryFile, GalleryInfo } from 'services/media-gallery';
import { Services } from 'views/services';

const logFailure = (what: string, failure: unknown) =>
  console.warn(`${what}:`, getFailureText(failure));

/** The gallery as the service gave it last, and what changes it. */
export function useGallery() {
  const service = Services.MediaGalleryService.actions.return;
  const { message } = App.useApp();
  const [galleryInfo, setGalleryInfo] = useState<GalleryInfo>();
  const [isUnreadable, setUnreadable] = useState(false);
  const [busy, setBusy] = useState(false);

  // Runs once on mount and again on a retry. Its answer is used only if no gallery is held yet.
  function read() {
    setUnreadable(false);
    service.fetchGalleryInfo().then(
      // An upload may have brought a later one.
      answer => setGalleryInfo(later => later ?? answer),
      failure => {
        logFailure('The media gallery was not read', failure);
        setUnreadable(true);
      },
    );
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: once a window
  useEffect(read, []);

  // An empty list returns before anything is shown. The note has duration 0, which keeps it up
  // until removeNote runs; the finally block does that on failure too, or the view would stay
  // busy.
  async function upload(paths: string[]) {
    if (paths.length === 0) return;
    setBusy(true);
    const removeNote = message.loading($t('Uploading...'), 0);
    try {
      setGalleryInfo(await service.upload(paths));
    } catch (failure) {
      logFailure('The upload to the media gallery failed', failure);
      message.error($t('This file could not be uploaded'), 2);
    } finally {
      removeNote();
      setBusy(false);
    }
  }

  /** Whether the service has answered. */
  async function deleteFile(file: GalleryFile) {
    try {
      setGalleryInfo(await service.deleteFile(file));
      return true;
    } catch (failure) {
      logFailure('A file of the media gallery was not deleted', failure);
      return false;
    }
  }

  return { galleryInfo, isUnreadable, busy, read, upload, deleteFile };
}
