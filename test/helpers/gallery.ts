/*
 * Opens the shared components in the child window once the app has finished loading, and returns
 * when the late inputs are there too.
 */
import { type RunningStudio, waitFor } from './studio';

/** Shows the gallery of controls in the child window, with the inputs that load on demand. */
export async function openGallery(studio: RunningStudio) {
  const options = {
    componentName: 'SharedComponentsLibrary',
    title: 'Shared Components',
    size: { width: 1000, height: 1000 },
  };
  // A failed evaluation counts as "not yet", so waitFor goes on asking while a window cannot
  // answer.
  const ask = (windowId: string, expression: string) =>
    studio.evaluate(windowId, expression).catch(() => false);
  await waitFor('the end of the start', () =>
    ask('main', `!sm.getResource('AppService').state.loading`),
  );
  await studio.evaluate(
    'main',
    `sm.getResource('WindowsService').showWindow(${JSON.stringify(options)})`,
  );
  const lateInputs = ['.cm-editor', '[data-type=date]', '[data-type=color]'];
  await waitFor('the gallery', () =>
    ask('child', `${JSON.stringify(lateInputs)}.every(input => document.querySelector(input))`),
  );
}
