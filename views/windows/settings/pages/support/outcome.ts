import { writeClipboardText } from 'shell/client/clipboard';
import { Services } from 'views/services';

/** An upload goes on when the settings are closed. Its outcome then belongs in the main window. */
export function areSettingsOpen() {
  const { isShown, componentName } = Services.WindowsService.state.child;
  return isShown && componentName === 'Settings';
}

/**
 * A page can only write while it has the focus, which users take elsewhere during an upload. It
 * then writes when they come back to read the outcome.
 */
export function copyOutcome(text: string) {
  const copyLate = () => areSettingsOpen() && void writeClipboardText(text);
  writeClipboardText(text).catch(() => {
    if (areSettingsOpen()) window.addEventListener('focus', copyLate, { once: true });
  });
}
