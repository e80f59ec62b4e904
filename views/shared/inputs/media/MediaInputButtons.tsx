import { App } from 'antd';
import cx from 'classnames';
import { getFailureText } from 'services/api/failure-text';
import { $t } from 'services/i18n';
import { Services } from 'views/services';
import { IconButton } from 'views/shared/IconButton';
import { promptAsync } from 'views/shared/modals';
import styles from './media.module.css';

interface MediaInputButtonsProps {
  value?: string;
  onChange: (address: string) => void;
  isAudio?: boolean;
  disabled?: boolean;
}

/** The file's name, and the ways to another one. */
export function MediaInputButtons({ value, onChange, isAudio, disabled }: MediaInputButtonsProps) {
  const { message } = App.useApp();
  const noName = isAudio ? $t('No Sound') : $t('No Media');

  async function changeLink() {
    const placeholder = `https://example.com/${isAudio ? 'sound.mp3' : 'image.png'}`;
    onChange(await promptAsync({ title: $t('Media URL'), placeholder }, value));
  }

  function changeMedia() {
    Services.MediaGalleryService.actions.return
      .pickFile({ filter: isAudio ? 'audio' : 'image' })
      .then(
        file => onChange(file.href),
        error => message.error(getFailureText(error)),
      );
  }

  return (
    <div className={styles.bar}>
      <span className={cx(styles.name, { [styles.noName]: !value })} title={value}>
        <bdi>{value ? value.split(/[\\/]/).at(-1) : noName}</bdi>
      </span>
      {value && (
        <IconButton
          title={$t('Clear Link')}
          icon="icon-close"
          disabled={disabled}
          onClick={() => onChange('')}
        />
      )}
      <IconButton
        title={$t('Change Link')}
        icon="icon-link"
        disabled={disabled}
        onClick={changeLink}
      />
      <IconButton
        title={$t('Change Media')}
        icon="icon-upload-image"
        disabled={disabled}
        onClick={changeMedia}
      />
    </div>
  );
}
