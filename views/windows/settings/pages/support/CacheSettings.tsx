import { Button } from 'antd';
import { useState } from 'react';
import { $t } from 'services/i18n';
import { showInFileManager } from 'shell/client/files';
import { getIpc } from 'shell/client/ipc';
import { Services } from 'views/services';
import { confirmAsync, showMessageBox } from 'views/shared/modals';
import { ObsSettingsSection } from '../../ObsSettingsSection';
import { copyOutcome } from './outcome';
import styles from './Support.module.css';

/** The cloud brings back only what it has. */
function describeLostCollections() {
  const { SceneCollectionsService, UserService } = Services;
  if (!UserService.isLoggedIn) {
    return $t('You are not logged in: all your scene collections will be deleted.');
  }
  const names = SceneCollectionsService.collections
    .filter(({ serverId }) => !serverId)
    .map(({ name }) => name)
    .join(', ');
  if (!names) return undefined;
  return $t('These scene collections are not in the cloud, and will be deleted: %{names}', {
    names,
  });
}

async function deleteCache() {
  const isConfirmed = await confirmAsync({
    title: $t(
      'WARNING! You will lose all stream and encoder settings. If you are logged in, your scenes and sources will be restored from the cloud. This cannot be undone.',
    ),
    content: describeLostCollections(),
    width: 550,
    okButtonProps: { danger: true },
    focusable: { autoFocusButton: 'cancel' },
  });
  if (isConfirmed) getIpc().send('restartApp', ['--clearCacheDir']);
}

export function CacheSettings() {
  const [uploading, setUploading] = useState(false);

  async function upload() {
    if (uploading) return;
    setUploading(true);
    try {
      const file = await Services.CacheUploaderService.actions.return.uploadCache();
      copyOutcome(file);
      const message = $t(
        'Your cache directory has been successfully uploaded.  The file name %{file} has been copied to your clipboard.',
        { file },
      );
      void showMessageBox({ message });
    } catch (error) {
      console.error('Error uploading the cache directory', error);
      const message = $t('Your cache directory could not be uploaded. Please try again.');
      void showMessageBox({ type: 'error', message });
    }
    setUploading(false);
  }

  return (
    <ObsSettingsSection title={$t('Cache Directory')}>
      <p>
        {$t(
          'Deleting your cache directory will cause you to lose some settings. Do not delete your cache directory unless instructed to do so by a Quillmarch staff member.',
        )}
      </p>
      <div className={styles.links}>
        <Button
          type="link"
          icon={<i className="icon-view" aria-hidden />}
          onClick={() => showInFileManager(Services.AppService.appDataDirectory)}
        >
          {$t('Show Cache Directory')}
        </Button>
        <Button type="link" icon={<i className="icon-trash" aria-hidden />} onClick={deleteCache}>
          {$t('Delete Cache and Restart')}
        </Button>
        <Button
          type="link"
          icon={<i className="icon-upload-image" aria-hidden />}
          aria-busy={uploading}
          onClick={upload}
        >
          {$t('Upload Cache to Developers')}
          {uploading && <i className="fas fa-spinner fa-pulse" aria-hidden />}
        </Button>
      </div>
    </ObsSettingsSection>
  );
}
