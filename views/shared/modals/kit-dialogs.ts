import { App } from 'antd';
import { useLayoutEffect } from 'react';

type Dialogs = ReturnType<typeof App.useApp>['modal'];

let dialogs: Dialogs | null = null;

/** The kit's dialogs in the window's theme, for code that is no view. */
export function getDialogs(): Dialogs {
  if (!dialogs) throw new Error('No dialog can be opened before the window is drawn');
  return dialogs;
}

/** Called by the root of the window. */
export function useDialogsOfKit() {
  const { modal } = App.useApp();
  useLayoutEffect(() => {
    dialogs = modal;
  }, [modal]);
}
