import { Button, Modal } from 'antd';
import { type DragEvent, useState } from 'react';
import { $t } from 'services/i18n';
import { chooseFile, getLocalFileAddress } from 'shell/client/files';
import { refuseEmptyDrop } from 'views/shared/empty-drops';
import { IconButton } from 'views/shared/IconButton';
import { alertAsync } from 'views/shared/modals';
import { InputComponent } from '../InputComponent';
import { InputWrapper } from '../InputWrapper';
import { type InputProps, useInput } from '../use-input';
import styles from './media.module.css';
import { readImage } from './read-image';

interface ImageInputProps extends InputProps<string> {
  /** In bytes. */
  maxFileSize?: number;
  /** In place of reporting an empty text. */
  onRemoveHandler?: () => void;
}

const filters = [{ name: 'PNG, JPEG', extensions: ['png', 'jpg', 'jpeg'] }];

/** A picture from the user's disk, chosen or dropped, as a data URL. Nothing is uploaded. */
export const ImageInput = InputComponent((props: ImageInputProps) => {
  const { inputAttrs, wrapperAttrs, dataAttrs } = useInput('image', props);
  const { value, onChange } = inputAttrs;
  const disabled = props.disabled || props.readOnly;
  const [isPreviewOpen, setPreviewOpen] = useState(false);

  const take = (file: Blob) =>
    readImage(file, props.maxFileSize).then(onChange, (error: Error) => alertAsync(error.message));

  async function choose() {
    const path = await chooseFile({ kind: 'file', filters });
    if (path) await take(await (await fetch(getLocalFileAddress(path))).blob());
  }

  function drop(event: DragEvent) {
    event.preventDefault();
    // A file dropped elsewhere in the window becomes a source.
    event.stopPropagation();
    if (disabled || refuseEmptyDrop(event, $t('Upload'))) return;
    const [file] = event.dataTransfer.files;
    if (file) void take(file);
  }

  return (
    <InputWrapper {...wrapperAttrs}>
      <fieldset
        {...dataAttrs}
        aria-label={inputAttrs['aria-label']}
        className={styles.image}
        onDragOver={event => event.preventDefault()}
        onDrop={drop}
      >
        <Button
          type="text"
          className={styles.choose}
          aria-label={$t('Upload')}
          disabled={disabled}
          onClick={choose}
        >
          {value ? <img src={value} alt="" className={styles.preview} /> : `+ ${$t('Upload')}`}
        </Button>
        {value && (
          <div className={styles.bar}>
            <IconButton
              title={$t('Preview')}
              icon="icon-view"
              onClick={() => setPreviewOpen(true)}
            />
            <IconButton
              title={$t('Remove')}
              icon="icon-trash"
              disabled={disabled}
              onClick={props.onRemoveHandler ?? (() => onChange(''))}
            />
          </div>
        )}
        <Modal
          title={$t('Preview')}
          footer={null}
          open={isPreviewOpen && !!value}
          onCancel={() => setPreviewOpen(false)}
        >
          <img src={value || undefined} alt="" width="100%" />
        </Modal>
      </fieldset>
    </InputWrapper>
  );
});
