import { Services } from 'views/services';
/** An export or an upload runs. */
export function isBusy(): boolean {
  const { exportInfo, uploadInfo } = Services.HighlighterService.views;
  return exportInfo.exporting || uploadInfo.some(upload => upload.uploading);
}
