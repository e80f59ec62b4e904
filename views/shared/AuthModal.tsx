import { Button, Modal } from 'antd';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import styles from './AuthModal.module.css';
import { useFocusInside } from './modals/use-focus-inside';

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
export function AuthModal(props: AuthModalProps) {
  return props.showModal ? <Question {...props} /> : null;
}

function Question({ handleShowModal, handleAuth, ...props }: AuthModalProps) {
  const isLoggedIn = useStoreState(() => Services.UserService.views.isLoggedIn);
  const agreement = useFocusInside<HTMLButtonElement>();
  const close = () => handleShowModal(false);
  return (
    <Modal
      open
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
          <Button ref={agreement} type="primary" onClick={() => handleAuth()}>
            {props.confirm ?? $t('Yes')}
          </Button>
          <Button onClick={close}>{props.cancel ?? $t('No')}</Button>
        </div>
      </div>
    </Modal>
  );
}
