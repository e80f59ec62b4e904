/*
 * Starts the studio and an RTMP server side by side, points the stream settings at that server and
 * goes live several times. The page records when "Go Live" is clicked, and this process polls the
 * server's recording until it holds a picture. Both times are milliseconds since the epoch, so
 * their difference is the delay, and the median of the runs is the figure.
 */
import { readFile } from 'node:fs/promises';
import { startDisplay } from 'test/helpers/display';
import { showExampleScene } from 'test/helpers/example-scene';
import { Preview } from 'test/helpers/preview';
import { RunningStudio } from 'test/helpers/studio';
import { RtmpServer } from 'test/stand-ins/rtmp-server';
import { sleep } from 'util/time';
import { median } from './studio/median';

const runs = 5;

/**
 * The listener captures the click before the button's own handlers run. `timeOrigin + timeStamp`
 * turns the event's time into epoch milliseconds, which can be compared with `Date.now()` here.
 */
const prepare = (server: string) => `(() => {
  const video = { outputWidth: 1280, outputHeight: 720, fpsNum: 30, fpsDen: 1 };
  sm.getResource('VideoSettingsService').setSettings(video);
  sm.getResource('StreamSettingsService').setSettings({ streamType: 'rtmp_custom', server: '${server}' });
  addEventListener('click', event => { globalThis.clicked = performance.timeOrigin + event.timeStamp; }, true);
})()`;

/** Whether a whole picture is among the tags of an FLV file; the codec's header doesn't count. */
function hasPicture(file: Buffer) {
  const [fileHeader, tagHeader, tagFooter, video, picture] = [13, 11, 4, 9, 1];
  // Walks from tag to tag: one at 13 with 100 bytes of data ends at 124, and the next begins at
  // 128, after the footer.
  for (let at = fileHeader; at + tagHeader <= file.length; ) {
    const end = at + tagHeader + file.readUIntBE(at + 1, 3);
    // The server may still be writing this tag; a later poll reads the file again.
    if (end > file.length) break;
    if (file[at] === video && file[at + tagHeader + 1] === picture) return true;
    at = end + tagFooter;
  }
  return false;
}

/** Gives the time at which the server has written it. */
async function waitForPicture(server: RtmpServer, key: string) {
  for (const end = Date.now() + 20_000; Date.now() < end; await sleep(5)) {
    const [path] = await server.recordings(key);
    if (path && hasPicture(await readFile(path))) return Date.now();
  }
  throw new Error('No picture has reached the server');
}

/** From the page's click on "Go Live" to the first picture at a server on this machine. */
async function run() {
  const [display, server] = await Promise.all([startDisplay(), RtmpServer.start()]);
  const studio = new RunningStudio({ environment: display.environment });
  let removeFiles = () => {};
  try {
    const { page } = await Preview.find(studio);
    removeFiles = await showExampleScene(studio);
    await studio.evaluate('main', prepare(server.address));
    const button = (name: string) => page.getByRole('button', { name, exact: true });
    const times: number[] = [];
    for (let count = 0; count < runs; count++) {
      // A key for each run keeps the lookup from finding the recording of an earlier one.
      const key = `run${count}`;
      await studio.evaluate(
        'main',
        `sm.getResource('StreamSettingsService').setSettings({ key: '${key}' })`,
      );
      await sleep(1000);
      // The polling begins along with the click, so a slow click can't delay the first look.
      const [arrived] = await Promise.all([waitForPicture(server, key), button('Go Live').click()]);
      times.push(arrived - (await studio.evaluate<number>('main', 'clicked')));
      await button('End Stream').click();
      // The button is back once the stream has ended, which the next run needs.
      await button('Go Live').waitFor();
    }
    return {
      figure: median(times),
      notes: [`720p at 30 frames a second, median of ${times.map(Math.round).join(', ')} ms`],
    };
  } finally {
    await studio.closeAndRemoveData();
    await Promise.all([display.stop(), server.close()]);
    removeFiles();
  }
}

export default { name: 'onair', goal: 1500, unit: 'ms', run };
