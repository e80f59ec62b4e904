import { Button, Progress } from 'antd';
import cx from 'classnames';
import type { EUploadPlatform } from 'services/highlighter/models';
import { $t } from 'services/i18n';
import { humanFileSize } from 'util/file-size';
import { Services } from 'views/services';
import styles from './Publish.module.css';
import { useUpload } from './uploads';

export function UploadProgress({
  platform,
  dense,
}: {
  platform: EUploadPlatform;
  dense?: boolean;
}) {
  const upload = useUpload(platform);
  if (!upload) return $t('Something went wrong. Please contact support if the issue persists');
  const { uploadedBytes, totalBytes, isWaiting, cancelRequested } = upload;
  const progress = isWaiting
    ? $t('The connection is lost. The upload goes on once it is back.')
    : $t('Uploading: %{uploadedBytes}/%{totalBytes}', {
        uploadedBytes: humanFileSize(uploadedBytes, false),
        totalBytes: humanFileSize(totalBytes, false),
      });
  const cancel = {
    disabled: cancelRequested,
    onClick: () => Services.HighlighterService.actions.cancelUpload(platform),
    children: $t('Cancel'),
  };
  return (
    <div className={cx(styles.progress, { [styles.dense]: dense })}>
      {!dense && <h2>{$t('Upload Progress')}</h2>}
      <Progress
        percent={totalBytes && Math.round((uploadedBytes / totalBytes) * 100)}
        status={cancelRequested ? 'exception' : 'normal'}
      />
      {cancelRequested ? $t('Canceling...') : progress}
      {dense ? (
        <button type="button" className={cx(styles.uploadButton, styles.warning)} {...cancel} />
      ) : (
        <Button className="button--soft-warning" {...cancel} />
      )}
    </div>
  );
}
