/*
 * Draws one file of the gallery as a card: a large button with preview, name and size, and a small
 * one that copies the address. It keeps no selection of its own; clicks go up through onSelect and
 * onConfirm, and isSelected comes back down.
 */
import { App } from 'antd';
import { $t } from 'services/i18n';
import type { GalleryFile } from 'services/media-gallery';
import { writeClipboardText } from 'shell/client/clipboard';
import { IconButton } from 'views/shared/IconButton';
import { formatBytes } from './format-bytes';
import styles from './MediaGallery.module.css';

/**
 * Sounds get a glyph, and types other than image and audio get no preview.
 */
function CardContent({ file: { type, href } }: { file: GalleryFile }) {
  if (type === 'audio') return <i className="icon-music" aria-hidden />;
  if (type !== 'image') return null;
  // Files of type image can be short films, told apart by the ending of their address. They are
  // muted because browsers may refuse to start a video with sound by itself.
  if (/\.(webm|mp4)$/i.test(href)) return <video src={href} loop muted autoPlay />;
  return <img src={href} alt="" loading="lazy" draggable={false} />;
}

interface FileCardProps {
  file: GalleryFile;
  isSelected: boolean;
  onSelect: () => void;
  onConfirm: () => void;
}

export function FileCard({ file, isSelected, onSelect, onConfirm }: FileCardProps) {
  const { message } = App.useApp();

  // Copying also selects the card, so for a sound it starts playback as a click would. The copy
  // button lies beside the choice button, not in it, as buttons must not be nested.
  function copyAddress() {
    onSelect();
    writeClipboardText(file.href).then(
      () => message.success($t('URL Copied'), 1),
      () => message.error($t('Failed to copy URL'), 1),
    );
  }

  return (
    <div className={styles.card}>
      <button
        type="button"
        className={styles.choice}
        aria-label={file.filename}
        aria-pressed={isSelected}
        onClick={onSelect}
        onDoubleClick={onConfirm}
      >
        <span className={styles.preview}>
          <CardContent file={file} />
        </span>
        <span className={styles.name} title={file.filename}>
          {file.filename}
        </span>
        <span className={styles.size}>{file.size ? formatBytes(file.size) : ''}</span>
      </button>
      <IconButton
        title={$t('Copy URL')}
        icon="icon-copy"
        className={styles.copy}
        onClick={copyAddress}
      />
    </div>
  );
}
