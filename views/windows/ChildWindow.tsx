import { useEffect, useState } from 'react';
import { useLoading } from 'views/hooks/use-loading';
import { useStoreState } from 'views/hooks/use-store-state';
import { NamedView } from 'views/registry/NamedView';
import { useClosing } from 'views/root/close-window';
import { WindowEdges } from 'views/root/WindowEdges';
import { Services } from 'views/services';
import { closeAllModals } from 'views/shared/modals';
import { ThemeRoot } from 'views/shared/ThemeRoot';
import styles from './DialogWindow.module.css';
import { type Dialog, type DialogOptions, replacesOthers, updateDialogs } from './dialog-stack';
import { useStyleBlockersOnResize } from './use-style-blockers-on-resize';
import { useWindowReady } from './use-window-ready';
import { Waiting } from './Waiting';

/** Views of a replaced dialog release what they hold before the next one appears. */
const replacementPause = 50;

/** Of the window while it shows no dialog. */
const ownTitle = document.title;

function useDialogs(): Dialog[] {
  const [dialogs, setDialogs] = useState<Dialog[]>([]);
  useEffect(() => {
    const { WindowsService } = Services;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const update = (options: DialogOptions) => {
      clearTimeout(timer);
      // They belong to the dialog that goes.
      if (!options.preservePrevWindow) closeAllModals();
      // Ahead of the view: screen readers say it as soon as the window is there. The browser passes it on a
      // moment later, so the title of a closed dialog must not stay until then.
      document.title = options.title ?? ownTitle;
      if (!replacesOthers(options)) {
        setDialogs(current => updateDialogs(current, options));
        return;
      }
      setDialogs([]);
      timer = setTimeout(() => setDialogs(updateDialogs([], options)), replacementPause);
    };
    const subscription = WindowsService.windowUpdated.subscribe(({ windowId, options }) => {
      if (windowId === 'child') update(options);
    });
    // The worker answers after it has heard of the subscription: no dialog falls between the two.
    void WindowsService.actions.return.getChildWindowOptions().then(options => {
      if (!subscription.closed) update(options);
    });
    return () => {
      subscription.unsubscribe();
      clearTimeout(timer);
    };
  }, []);
  return dialogs;
}

function Dialogs() {
  const loading = useLoading();
  const isShown = useStoreState(() => Services.WindowsService.state.child.isShown);
  const dialogs = useDialogs();

  useStyleBlockersOnResize(dialogs.length > 0);

  // A hidden window must not spend time on an animation.
  if (loading || dialogs.length === 0) return isShown && <Waiting />;
  return dialogs.map(({ key, options }, index) => (
    <div key={key} className={styles.dialog} hidden={index < dialogs.length - 1}>
      <NamedView name={options.componentName} whileLoading={<Waiting />} />
    </div>
  ));
}

/** The one window that shows all dialogs, and is hidden between them. */
export default function ChildWindow() {
  const ready = useWindowReady();
  useClosing(ready);
  return (
    <ThemeRoot className={styles.window}>
      {ready ? <NamedView name="TitleBar" componentProps={{ windowId: 'child' }} /> : null}
      <div className={styles.content}>{ready ? <Dialogs /> : <NamedView name="Loader" />}</div>
      <WindowEdges outlined />
    </ThemeRoot>
  );
}
