import { Button } from 'antd';
import { useState } from 'react';
import { $t } from 'services/i18n';
import { isInStep } from 'services/scene-collections/manifest';
import { writeClipboardText } from 'shell/client/clipboard';
import { showInFileManager } from 'shell/client/files';
import { getIpc } from 'shell/client/ipc';
import { Services } from 'views/services';
import { confirmAsync, showMessageBox } from 'views/shared/modals';
import { ObsSettingsSection } from '../../ObsSettingsSection';
import { areSettingsOpen } from './are-settings-open';
import styles from './Support.module.css';

const Spinner = () => <i className="fas fa-spinner fa-pulse" aria-hidden />;

/** The cloud brings back only what it has, so it gets a last chance to catch up. */
async function describeLostCollections() {
  const { SceneCollectionsService, UserService } = Services;
  if (!UserService.isLoggedIn) {
    return $t('You are not logged in: all your scene collections will be deleted.');
  }
  await SceneCollectionsService.actions.return.save();
  await SceneCollectionsService.actions.return.syncBriefly();
  const names = SceneCollectionsService.collections
    .filter(entry => !isInStep(entry) || entry.owner !== UserService.state.userId)
    .map(({ name }) => name)
    .join(', ');
  if (!names) return undefined;
  return $t(
    'The cloud lacks these scene collections, or their latest changes. What it lacks will be lost: %{names}',
    { names },
  );
}

async function confirmAndDelete(losses?: string) {
  const isConfirmed = await confirmAsync({
    title: $t(
      'WARNING! You will lose all stream and encoder settings. If you are logged in, your scenes and sources will be restored from the cloud. This cannot be undone.',
    ),
    content: losses,
    width: 550,
    okButtonProps: { danger: true },
    focusable: { autoFocusButton: 'cancel' },
  });
  if (isConfirmed) getIpc().send('restartApp', ['--clearCacheDir']);
}

export function CacheSettings() {
  const [uploading, setUploading] = useState(false);
  const [isChecking, setIsChecking] = useState(false);

  async function deleteCache() {
    if (isChecking) return;
    setIsChecking(true);
    const losses = await describeLostCollections().finally(() => setIsChecking(false));
    if (areSettingsOpen()) await confirmAndDelete(losses);
  }

  async function upload() {
    if (uploading) return;
    setUploading(true);
    try {
      const file = await Services.CacheUploaderService.actions.return.uploadCache();
      await writeClipboardText(file);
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
        <Button
          type="link"
          icon={<i className="icon-trash" aria-hidden />}
          aria-busy={isChecking}
          onClick={deleteCache}
        >
          {$t('Delete Cache and Restart')}
          {isChecking && <Spinner />}
        </Button>
        <Button
          type="link"
          icon={<i className="icon-upload-image" aria-hidden />}
          aria-busy={uploading}
          onClick={upload}
        >
          {$t('Upload Cache to Developers')}
          {uploading && <Spinner />}
        </Button>
      </div>
    </ObsSettingsSection>
  );
}
