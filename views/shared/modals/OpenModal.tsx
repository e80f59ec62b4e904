import { Modal, type ModalProps } from 'antd';
import { useFocusBack } from './use-focus-inside';

/** For a dialog that is there only while it is open: the kit gives the focus back only from one that stays. */
export function OpenModal(props: ModalProps) {
  useFocusBack();
  return <Modal open {...props} />;
}
