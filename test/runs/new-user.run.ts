import type { Locator } from 'playwright-core';
import { installFileDialog } from 'test/helpers/clips-page';
import { startDisplay } from 'test/helpers/display';
import { inspectFilm } from 'test/helpers/film';
import { makeFolder } from 'test/helpers/folder';
import { waitForEditor } from 'test/helpers/login';
import { MouseUser } from 'test/helpers/mouse-user';
import { screenOf } from 'test/helpers/screen';
import { RunningStudio, waitFor } from 'test/helpers/studio';
import { noService } from 'test/stand-ins/online-services';
import { RtmpServer } from 'test/stand-ins/rtmp-server';
import { sleep } from 'util/time';
import { expect, onTestFinished, test } from 'vitest';

const patiently = { timeout: 50_000 };

/** Of a new user whose copy has no service, on a display of that size and scale. */
async function start(size: string, dotsPerInch: number) {
  const [display, server] = await Promise.all([startDisplay(size), RtmpServer.start()]);
  const settings = ['-root', '-f', 'RESOURCE_MANAGER', '8s', '-set', 'RESOURCE_MANAGER'];
  await screenOf(display).xprop(...settings, `Xft.dpi: ${dotsPerInch}`);
  const HOME = makeFolder();
  const willChoose = installFileDialog(HOME);
  const PATH = `${HOME}:${process.env.PATH}`;
  const environment = { ...display.environment, ...noService, HOME, PATH };
  const studio = new RunningStudio({ environment, isNewUser: true });
  onTestFinished(async () => {
    await studio.closeAndRemoveData();
    await Promise.all([display.stop(), server.close()]);
  });
  const [main, dialog] = [await studio.page('main'), await studio.page('child')];
  const read = <T>(service: string, member: string) =>
    studio.evaluate<T>('main', `sm.getResource('${service}Service').${member}`);
  return { main, dialog, server, willChoose, read, user: new MouseUser(studio, display) };
}

test.each([
  ['1366x768', 96],
  ['1920x1080', 144],
])(
  'on a screen of %s with %i dots per inch, the mouse leads from the first window to a recording, a stream and a reel',
  async (size, dotsPerInch) => {
    const { main, dialog, server, willChoose, read, user } = await start(size, dotsPerInch);
    const press = async (...names: string[]) => {
      for (const name of names) await user.click(main.getByRole('button', { name, exact: true }));
    };
    const open = (name: string) => user.click(main.getByRole('menuitem', { name, exact: true }));
    const inDialog = (name: string): Locator =>
      dialog.getByRole('button', { name, exact: true }).last();
    const reaches = (status: object) =>
      expect.poll(() => read('Streaming', 'state'), patiently).toMatchObject(status);

    await press('Live Streaming');
    // The next step has a button of its own in that place, and the editor one in that of "Skip".
    await user.click(main.getByRole('button', { name: 'Continue' }), 300);
    await sleep(1000);
    await main.getByRole('heading', { name: 'Set up your mic & webcam' }).waitFor();
    await user.click(main.getByRole('button', { name: 'Skip' }), 400);
    await waitForEditor(main);
    const isMuted = 'views.sourcesForCurrentScene.map(source => source.muted)';
    expect(await read('Audio', isMuted)).toEqual([false, false]);

    await press('Add a new Source to your Scene. Includes widgets.');
    await user.click(inDialog('Color Block'));
    await user.click(inDialog('Add Source'));
    await dialog.getByLabel('Please enter the name of the source').waitFor();
    await user.click(inDialog('Add Source'));
    await dialog.getByText('Settings for Color Block').waitFor();
    await user.click(inDialog('Close'));

    await user.click(main.getByRole('button', { name: 'Start Recording' }), 300);
    await reaches({ recordingStatus: 'recording', streamingStatus: 'offline' });
    await main
      .getByRole('timer')
      .getByText(/00:00:(0[3-9]|[1-5]\d)/)
      .waitFor();
    await press('Stop Recording');
    await reaches({ recordingStatus: 'offline' });
    const filename = await waitFor('the file', () =>
      read<string | undefined>('RecordingMode', 'views.sortedRecordings[0]?.filename'),
    );
    expect(await inspectFilm(filename)).toMatchObject({ rate: 30 });

    await open('Settings');
    await user.click(dialog.getByRole('menuitem', { name: 'Get Support', exact: true }));
    await dialog.getByRole('button', { name: 'Upload Diagnostic Report' }).waitFor();
    expect(await inDialog('Community Discord').count(), 'links to hosts that are not set').toBe(0);
    await user.click(dialog.getByRole('menuitem', { name: 'Stream', exact: true }));
    await user.click(dialog.getByRole('combobox', { name: 'Stream Type' }));
    await user.click(dialog.getByText('Custom Streaming Server').last());
    await user.type(dialog.getByRole('textbox', { name: 'URL' }), server.address);
    await user.type(dialog.getByLabel('Stream key').first(), 'own7key');
    await user.click(inDialog('Done'));
    await user.click(main.getByRole('button', { name: 'Go Live' }), 300);
    await reaches({ streamingStatus: 'live' });
    await press('End Stream');
    await reaches({ streamingStatus: 'offline' });
    expect(await server.recordings('own7key')).toHaveLength(1);

    await open('Studio Mode');
    await main.getByRole('button', { name: 'Transition', exact: true }).waitFor();
    await open('Studio Mode');
    await open('Layout Editor');
    await press('Save Changes');

    willChoose(filename);
    await open('Highlighter');
    await press('All Clips', 'Add Clip', 'Export', 'Export Horizontal');
    await main.getByRole('heading', { name: 'Your video is ready' }).waitFor({ timeout: 120_000 });
    const reel = await read<string>('Highlighter', 'views.exportInfo.file');
    expect(await inspectFilm(reel)).toMatchObject({ size: [1920, 1080] });
  },
  300_000,
);
