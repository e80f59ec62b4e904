import { Button, Modal } from 'antd';
import { useEffect, useState } from 'react';
import { $t } from 'services/i18n';
import { type ModalChange, WindowsService } from 'services/windows';

/** Shows what was given to `WindowsService.showModal` or `showMessageBox` in this window. */
export function ModalLayer() {
  const [{ renderFn, isMessageBox }, setModal] = useState<ModalChange>({ renderFn: null });
  const [isOpen, setOpen] = useState(false);
  useEffect(() => {
    const subscription = WindowsService.modalChanged.subscribe(change => {
      setOpen(change.renderFn !== null);
      // The content stays while the layer fades.
      if (change.renderFn) setModal(change);
    });
    return () => subscription.unsubscribe();
  }, []);

  if (!renderFn) return null;
  return (
    <Modal
      open={isOpen}
      centered
      closable={!isMessageBox}
      width={isMessageBox ? 400 : undefined}
      footer={
        isMessageBox ? <Button onClick={WindowsService.hideModal}>{$t('Close')}</Button> : null
      }
      onCancel={WindowsService.hideModal}
      afterClose={() => setModal({ renderFn: null })}
    >
      {renderFn()}
    </Modal>
  );
}
