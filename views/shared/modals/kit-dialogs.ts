import { App, type ModalFuncProps } from 'antd';
import { useLayoutEffect } from 'react';

/** The kit's dialogs in the window's theme, for code that is no view. */
let dialogs: ReturnType<typeof App.useApp>['modal'] | null = null;
/** What closes each. The kit's own way to close all tells nobody, and loses the focus. */
const open = new Set<() => void>();

/** Called by the root of the window. */
export function useDialogsOfKit() {
  const { modal } = App.useApp();
  useLayoutEffect(() => {
    dialogs = modal;
  }, [modal]);
}

/** Returns what closes it. */
export function openDialog(
  kind: NonNullable<ModalFuncProps['type']>,
  props: ModalFuncProps,
): () => void {
  if (!dialogs) throw new Error('No dialog can be opened before the window is drawn');
  const { destroy } = dialogs[kind === 'warn' ? 'warning' : kind]({
    ...props,
    afterClose() {
      open.delete(destroy);
      props.afterClose?.();
    },
  });
  open.add(destroy);
  return destroy;
}

export function closeDialogs() {
  for (const close of open) close();
}
