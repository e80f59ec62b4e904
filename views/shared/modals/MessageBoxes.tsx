import { Button, Modal } from 'antd';
import { useId } from 'react';
import { $t } from 'services/i18n';
import type { OpenMessageBox } from 'services/message-boxes';
import { getStartRecord } from 'shell/client/ipc';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import styles from './MessageBoxes.module.css';
import { useFocusInside } from './use-focus-inside';

const icons = {
  none: null,
  info: <i aria-hidden className="fa fa-circle-info" style={{ color: 'var(--teal)' }} />,
  warning: (
    <i aria-hidden className="fa fa-triangle-exclamation" style={{ color: 'var(--info)' }} />
  ),
  error: <i aria-hidden className="fa fa-circle-xmark" style={{ color: 'var(--warning)' }} />,
};

/** Above every other dialog, which may have asked for it. */
const zIndex = 2000;

/** Shows the oldest message box of this window. */
export function MessageBoxes() {
  const box = useStoreState(() =>
    Services.MessageBoxesService.state.boxes.find(
      ({ shownIn }) => shownIn === getStartRecord().windowId,
    ),
  );
  return box ? <Box key={box.id} box={box} /> : null;
}

function Box({ box }: { box: OpenMessageBox }) {
  const { type = 'none', title = 'Quillmarch Rirevur', buttons = [$t('OK')], cancelId = 0 } = box;
  const harmlessButton = useFocusInside<HTMLButtonElement>();
  const messageId = useId();
  const primaryId = buttons.length === 1 ? 0 : buttons.findIndex((_, id) => id !== cancelId);
  // As in every dialog: what does nothing stands at the left.
  const ids = [...buttons.keys()].sort((a, b) => Number(b === cancelId) - Number(a === cancelId));
  const answer = (button: number) => Services.MessageBoxesService.actions.answer(box.id, button);
  return (
    <Modal
      open
      centered
      zIndex={zIndex}
      mask={{ closable: false }}
      title={
        <span className={styles.title}>
          {icons[type]}
          {title}
        </span>
      }
      onCancel={() => answer(cancelId)}
      footer={ids.map(id => (
        <Button
          key={id}
          ref={id === cancelId ? harmlessButton : undefined}
          type={id === primaryId ? 'primary' : 'default'}
          aria-describedby={messageId}
          onClick={() => answer(id)}
        >
          {buttons[id]}
        </Button>
      ))}
    >
      <p id={messageId} className={styles.message}>
        {box.message}
      </p>
    </Modal>
  );
}
