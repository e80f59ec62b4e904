import { useEffect } from 'react';
import type { EUploadPlatform } from 'services/highlighter/models';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';

/** The record of one platform, if it has one. */
export const useUpload = (platform: EUploadPlatform) =>
  useStoreState(() => Services.HighlighterService.views.getUploadInfo(platform));

export const isUploading = () =>
  Services.HighlighterService.views.uploadInfo.some(upload => upload.uploading);

/** Only one upload runs at a time. */
export const useIsOtherUploading = (platform: EUploadPlatform) =>
  useStoreState(() =>
    Services.HighlighterService.views.uploadInfo.some(
      upload => upload.uploading && upload.platform !== platform,
    ),
  );

export const useDismissErrorAtEnd = () =>
  useEffect(() => () => Services.HighlighterService.actions.dismissError(), []);
