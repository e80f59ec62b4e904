/*
 * Shows the progress of an update as the main process pushes it. Each push goes through the
 * `applyPush` reducer, and a component without state of its own draws the result, so tests can
 * render it alone. Messages go back the same way: one asks for the current state, one for the
 * download page.
 */
import { useEffect, useReducer } from 'react';
import { getIpc } from 'shell/client/ipc';
import { dragWindow } from 'views/root/window-drag';
import { applyPush, startState, type ViewState } from './state';
import styles from './UpdaterWindow.module.css';

const download = () => getIpc().send('autoUpdate-download');

export function UpdaterWindow() {
  const [state, push] = useReducer(applyPush, startState);
  useEffect(() => {
    const stop = getIpc().on('autoUpdate-pushState', push);
    // Only after listening, as the answer comes as a push. The main process also shows the window
    // on this message.
    getIpc().send('autoUpdate-getState');
    return stop;
  }, []);
  return <UpdateProgress {...state} />;
}

/** Its texts are English: no dictionary is loaded yet. */
export function UpdateProgress({ message, percentComplete, installing, error }: ViewState) {
  return (
    <main className={styles.window} onPointerDown={dragWindow}>
      <div className={styles.message} role="status">
        <i className={styles.spinner} />
        {message}
      </div>
      {percentComplete !== undefined && !installing && !error && (
        <label className={styles.progress}>
          {percentComplete}% complete
          <progress max={100} value={percentComplete} />
        </label>
      )}
      {installing && (
        <Advice text="This may take a few minutes. If you are having issues updating, please" />
      )}
      {error && <Advice text="There was an error updating. Please" />}
    </main>
  );
}

/**
 * A press in here doesn't reach the `main` element, so the text and its button don't drag the
 * window.
 */
function Advice({ text }: { text: string }) {
  return (
    <p className={styles.advice} onPointerDown={event => event.stopPropagation()}>
      {text}{' '}
      <button onClick={download} type="button">
        download a fresh installer.
      </button>
    </p>
  );
}
