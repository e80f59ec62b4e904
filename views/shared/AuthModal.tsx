import { Button, Modal } from 'antd';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import styles from './AuthModal.module.css';

interface AuthModalProps {
  showModal: boolean;
  handleShowModal: (show: boolean) => void;
  handleAuth: () => void;
  prompt: string;
  /** Without one, "Log Out" or "Login". */
  title?: string;
  confirm?: string;
  cancel?: string;
  id?: string;
  className?: string;
}

/** Asks before the user logs in or out. */
export function AuthModal({ showModal, handleShowModal, handleAuth, ...props }: AuthModalProps) {
  const isLoggedIn = useStoreState(() => Services.UserService.views.isLoggedIn);
  const close = () => handleShowModal(false);
  return (
    <Modal
      open={showModal}
      onCancel={close}
      title={props.title ?? (isLoggedIn ? $t('Log Out') : $t('Login'))}
      footer={null}
      centered
      zIndex={1003}
      className={props.className}
      classNames={{ wrapper: styles.wrapper }}
    >
      <div id={props.id}>
        <p>{props.prompt}</p>
        <div className="button-container button-container--right">
          <Button type="primary" onClick={() => handleAuth()}>
            {props.confirm ?? $t('Yes')}
          </Button>
          <Button onClick={close}>{props.cancel ?? $t('No')}</Button>
        </div>
      </div>
    </Modal>
  );
}
