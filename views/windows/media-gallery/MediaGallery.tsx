/*
 * Lets the user browse, upload, delete and pick gallery files in a child window. The gallery's
 * data and its changes come from useGallery; this view holds only the category, the selection and
 * the state of a drag. The optional filter from the window's parameters narrows the files and
 * picks the texts. A choice leaves through close, which hands the file to the service under
 * promiseId and then closes the window.
 */
import { Button, Menu, Progress } from 'antd';
import { type DragEvent, useEffect, useRef, useState } from 'react';
import { $t } from 'services/i18n';
import type { GalleryFile, GalleryFilter } from 'services/media-gallery';
import { chooseFiles, getFilePaths } from 'shell/client/files';
import { useChildWindowParams } from 'views/hooks/use-window-params';
import { Services } from 'views/services';
import { refuseEmptyDrop } from 'views/shared/empty-drops';
import { IconButton } from 'views/shared/IconButton';
import { ModalLayout } from 'views/shared/ModalLayout';
import { confirmAsync } from 'views/shared/modals';
import { Scrollable } from 'views/shared/Scrollable';
import { FileCard } from './FileCard';
import { formatBytes } from './format-bytes';
import styles from './MediaGallery.module.css';
import { useGallery } from './use-gallery';

/**
 * A function, so that the texts are translated when the view renders and not when the module
 * loads.
 */
const getTypeMap = () => ({
  image: {
    title: $t('Images'),
    noFiles: $t("You don't have any uploaded images!"),
    upload: $t('Upload An Image'),
  },
  audio: {
    title: $t('Sounds'),
    noFiles: $t("You don't have any uploaded sounds!"),
    upload: $t('Upload A Sound'),
  },
  any: {
    title: '',
    noFiles: $t("You don't have any uploaded files!"),
    upload: $t('Upload A File'),
  },
});

/**
 * Without a file this is false as well, which keeps the delete button disabled while nothing is
 * selected.
 */
const isUpload = (file?: GalleryFile) => file?.isStock === false;

/** One sound at a time, and none once the view has gone. */
function usePlayer() {
  // The initializer runs once per mounted view, so every sound shares one player and a new address
  // replaces the sound before it.
  const [player] = useState(() => new Audio());
  useEffect(() => () => player.pause(), [player]);
  return (address: string) => {
    player.src = address;
    player.play().catch(error => {
      // Picking another sound before the last one has started rejects the earlier play call with
      // an AbortError. That is ordinary use, so it is not logged.
      if (error.name !== 'AbortError') console.warn('The sound was not played:', error.message);
    });
  };
}

/** The user's uploads and the stock files. The one that is picked goes to the dialog below. */
export default function MediaGallery() {
  const { promiseId, filter } = useChildWindowParams<{
    promiseId: string;
    filter?: GalleryFilter;
  }>();
  const { galleryInfo, isUnreadable, busy, ...gallery } = useGallery();
  const [category, setCategory] = useState('uploads');
  // Changing the category does not clear it, so OK and Delete still act on this file when its card
  // is out of sight.
  const [selectedFile, setSelectedFile] = useState<GalleryFile>();
  const [dragOver, setDragOver] = useState(false);
  // A ref and not state, because a second call must see the change at once, before any new render.
  const isClosing = useRef(false);
  const play = usePlayer();
  const texts = getTypeMap()[filter ?? 'any'];
  // Until the gallery has been read, the list is empty and both sizes are 0. The progress bar
  // checks maxUsage for that reason, as it would otherwise divide by zero.
  const { files = [], totalUsage = 0, maxUsage = 0 } = galleryInfo ?? {};
  // Uploads show under their own category and all other files under the stock one. With the filter
  // "audio", an uploaded image appears in neither.
  const shownFiles = files.filter(
    file => isUpload(file) === (category === 'uploads') && (!filter || file.type === filter),
  );

  const openFilePicker = async () => gallery.upload(await chooseFiles({ kind: 'files' }));

  // Called on every click of a card, so clicking a selected sound again plays it from the start.
  function select(file: GalleryFile) {
    setSelectedFile(file);
    if (file.type === 'audio') play(file.href);
  }

  /** Only once: a second time would close the dialog below. */
  function close(file?: GalleryFile) {
    if (isClosing.current) return;
    isClosing.current = true;
    // Cancel, or OK with nothing selected, comes here without a file: the window closes and no
    // choice is sent.
    if (file) Services.MediaGalleryService.actions.resolveFileSelect(promiseId, file);
    Services.WindowsService.actions.closeChildWindow();
  }

  // The selection is cleared only when the deletion succeeded. After a failure the file stays
  // selected, so the user can try again.
  async function deleteSelected() {
    const question = $t('Are you sure you want to delete this file? This action is irreversable.');
    if (!selectedFile || !(await confirmAsync(question))) return;
    if (await gallery.deleteFile(selectedFile)) setSelectedFile(undefined);
  }

  // Browsers accept a drop only where the dragover event is cancelled. This happens during an
  // upload too, but then the overlay stays hidden.
  function allowDrop(event: DragEvent) {
    event.preventDefault();
    setDragOver(!busy);
  }

  // The container itself is not inert, so a drop can still arrive during an upload. It is
  // cancelled, to keep the browser from opening the file, and then ignored.
  async function drop(event: DragEvent) {
    event.preventDefault();
    setDragOver(false);
    if (refuseEmptyDrop(event, $t('Upload'))) return;
    if (!busy) await gallery.upload(await getFilePaths(event.dataTransfer.files));
  }

  const emptyBox = isUnreadable ? (
    <div className={styles.emptyBox} role="alert">
      <h2>{$t('The gallery could not be read.')}</h2>
      <Button onClick={gallery.read}>{$t('Retry')}</Button>
    </div>
  ) : (
    <div className={styles.emptyBox}>
      <h2>{texts.noFiles}</h2>
      <Button onClick={openFilePicker}>{texts.upload}</Button>
      <Button onClick={() => setCategory('stock')}>{$t('Browse the Gallery')}</Button>
    </div>
  );

  // While busy, the side and main parts are inert, which blocks both mouse and keyboard. The end
  // of a drag is heard on the overlay, since the container would also get dragleave events
  // whenever the pointer passes between its children.
  return (
    <ModalLayout
      onOk={() => close(selectedFile)}
      onCancel={() => close()}
      bodyStyle={{ padding: 0 }}
    >
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the buttons inside do what a drop does */}
      <div
        className={styles.container}
        onDragEnter={allowDrop}
        onDragOver={allowDrop}
        onDrop={drop}
      >
        <div className={styles.side} inert={busy}>
          <button type="button" className={styles.dropzone} onClick={openFilePicker}>
            <i className="icon-cloud-backup" aria-hidden />
            {$t('Drag & Drop Upload')}
          </button>
          <Menu
            selectedKeys={[category]}
            onClick={({ key }) => setCategory(key)}
            items={[
              { key: 'uploads', label: $t('My Uploads') },
              { key: 'stock', label: $t('Stock Files') },
            ]}
          />
        </div>
        <div className={styles.main} inert={busy}>
          <div className={styles.header}>
            {texts.title && <h2>{texts.title}</h2>}
            <Progress
              className={styles.usage}
              aria-label={$t('Storage')}
              percent={maxUsage ? Math.round((100 * totalUsage) / maxUsage) : 0}
              status="normal"
              showInfo={false}
            />
            <span className={styles.usageLabel}>
              {`${formatBytes(totalUsage, 2)}/${formatBytes(maxUsage, 2)}`}
            </span>
            <IconButton title={$t('Upload')} icon="icon-cloud-backup" onClick={openFilePicker} />
            <IconButton
              title={$t('Delete')}
              icon="icon-trash"
              disabled={!isUpload(selectedFile)}
              onClick={deleteSelected}
            />
          </div>
          <Scrollable className={styles.files}>
            {!galleryInfo && emptyBox}
            <div className={styles.cards}>
              {shownFiles.map(file => (
                <FileCard
                  key={file.href}
                  file={file}
                  isSelected={file.href === selectedFile?.href}
                  onSelect={() => select(file)}
                  onConfirm={() => close(file)}
                />
              ))}
            </div>
          </Scrollable>
        </div>
        {dragOver && (
          <div className={styles.dragOverlay} aria-hidden onDragLeave={() => setDragOver(false)} />
        )}
        {busy && <div className={styles.busyOverlay} />}
      </div>
    </ModalLayout>
  );
}
