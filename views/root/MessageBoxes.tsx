import { Button, Modal } from 'antd';
import type { ReactNode } from 'react';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';

const icons: Record<string, ReactNode> = {
  info: <i className="fa fa-circle-info" style={{ color: 'var(--teal)' }} />,
  warning: <i className="fa fa-triangle-exclamation" style={{ color: 'var(--info)' }} />,
  error: <i className="fa fa-circle-xmark" style={{ color: 'var(--warning)' }} />,
};

/** Shows what the worker wants to tell or ask the user. */
export function MessageBoxes() {
  const { MessageBoxesService } = Services;
  const box = useStoreState(() => MessageBoxesService.state.boxes[0]);
  if (!box) return null;

  const buttons = box.buttons ?? [$t('OK')];
  const answer = (button: number) => MessageBoxesService.actions.answer(box.id, button);
  return (
    <Modal
      open
      centered
      title={
        <>
          {icons[box.type ?? 'none']} {box.title}
        </>
      }
      onCancel={() => answer(0)}
      footer={buttons.map((label, index) => (
        <Button
          key={label}
          type={index === buttons.length - 1 ? 'primary' : 'default'}
          autoFocus={index === buttons.length - 1}
          onClick={() => answer(index)}
        >
          {label}
        </Button>
      ))}
    >
      <p style={{ whiteSpace: 'pre-wrap' }}>{box.message}</p>
    </Modal>
  );
}
