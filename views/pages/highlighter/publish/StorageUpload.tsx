import { Modal } from 'antd';
import { useEffect, useEffectEvent, useState } from 'react';
import { EUploadPlatform } from 'services/highlighter/models';
import { $t } from 'services/i18n';
import { openExternal } from 'shell/client/external';
import { Services } from 'views/services';
import { GetQMID } from './GetQMID';
import styles from './Publish.module.css';
import { UploadProgress } from './UploadProgress';
import { useDismissErrorAtEnd, useUpload } from './uploads';

/** Hands the exported video to one of the maker's products, and opens it there. */
export function StorageUpload({ platform }: { platform: EUploadPlatform }) {
  const { HighlighterService, SharedStorageService, UserService } = Services;
  const { uploading, videoId, error, refusal } = useUpload(platform) ?? {};
  const [isSigningIn, setSigningIn] = useState(false);
  useDismissErrorAtEnd();

  const open = (id: string) =>
    openExternal(SharedStorageService.views.getPlatformLink(platform, id));
  const onShared = useEffectEvent(open);
  useEffect(() => {
    if (videoId) onShared(videoId);
  }, [videoId]);

  /** The products have one storage: what one of them got, the others find too. */
  function upload() {
    setSigningIn(false);
    const shared = HighlighterService.views.uploadInfo.find(
      other => other.platform !== EUploadPlatform.YOUTUBE && other.videoId,
    );
    if (!shared) return HighlighterService.actions.uploadStorage(platform);
    HighlighterService.actions.SET_UPLOAD_INFO({ platform, videoId: shared.videoId, error: false });
  }

  function onClick() {
    if (videoId) open(videoId);
    else if (UserService.state.auth?.qmid?.id) upload();
    else setSigningIn(true);
  }

  if (uploading) return <UploadProgress platform={platform} dense />;
  return (
    <>
      {error && (
        <span className={styles.warning} role="alert">
          {refusal ?? $t('The upload failed. Please try again.')}
        </span>
      )}
      <button type="button" className={styles.uploadButton} onClick={onClick}>
        {videoId ? $t('Open') : $t('Upload')}
      </button>
      <Modal
        open={isSigningIn}
        title={$t('Sign in with Quillmarch ID')}
        width={400}
        footer={null}
        centered
        destroyOnHidden
        onCancel={() => setSigningIn(false)}
      >
        <GetQMID onLogin={upload} />
      </Modal>
    </>
  );
}
