import type { ModalFuncProps } from 'antd';
import type { ReactNode } from 'react';
import { $t } from 'services/i18n';
import { WindowsService } from 'services/windows';
import { closeDialogs, openDialog } from './kit-dialogs';
import { Prompt } from './Prompt';

export { showMessageBox } from 'services/message-boxes';

/** A text is the title. */
type DialogOptions = string | ModalFuncProps;

const toProps = (options: DialogOptions): ModalFuncProps =>
  typeof options === 'string' ? { title: options } : options;

/** True for OK; false for Cancel and every other way of closing it. */
export function confirmAsync(options: DialogOptions): Promise<boolean> {
  return new Promise(resolve => {
    openDialog('confirm', {
      okText: $t('OK'),
      cancelText: $t('Cancel'),
      ...toProps(options),
      onOk: () => resolve(true),
      onCancel: () => resolve(false),
      afterClose: () => resolve(false),
    });
  });
}

/** Settled once the dialog has closed. */
export function alertAsync(options: DialogOptions): Promise<void> {
  const props = toProps(options);
  return new Promise(resolve => {
    openDialog(props.type ?? 'confirm', {
      okText: $t('Close'),
      okType: 'default',
      cancelButtonProps: { style: { display: 'none' } },
      ...props,
      afterClose: resolve,
    });
  });
}

type PromptOptions = ModalFuncProps & { placeholder?: string };

/** Asks for one line of text. Never settled when the dialog is closed without OK. */
export function promptAsync(options: string | PromptOptions, value = ''): Promise<string> {
  const { placeholder, ...props }: PromptOptions = toProps(options);
  return new Promise(resolve => {
    let text = value;
    const accept = () => {
      resolve(text);
      close();
    };
    const close = openDialog('info', {
      centered: true,
      icon: null,
      okText: $t('OK'),
      // There is no such button, so the field keeps the focus.
      focusable: { autoFocusButton: 'cancel' },
      ...props,
      content: (
        <Prompt
          label={typeof props.title === 'string' ? props.title : undefined}
          initialValue={value}
          placeholder={placeholder}
          onChange={typed => {
            text = typed;
          }}
          onSubmit={accept}
        />
      ),
      onOk: accept,
      afterClose: undefined,
    });
  });
}

interface ProposedAction {
  title: string;
  message: string;
  icon?: ReactNode;
  /** Label of the button that runs `fn`. */
  btnText: string;
  fn(): void;
}

/** Proposes something that the user may skip. Both buttons close all dialogs of these functions. */
export function promptAction({ title, message, icon, btnText, fn }: ProposedAction) {
  const act = () => {
    closeDialogs();
    fn();
  };
  void alertAsync({
    title,
    icon,
    content: message,
    width: 600,
    closable: true,
    mask: { closable: true },
    styles: { container: { padding: 24 } },
    okText: btnText,
    okType: 'primary',
    onOk: act,
    cancelText: $t('Skip'),
    cancelButtonProps: { onClick: closeDialogs },
  });
}

/** For a window that goes out of sight with its content. */
export function closeAllModals() {
  WindowsService.hideModal();
  closeDialogs();
}
