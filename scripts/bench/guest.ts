import { inspect } from 'engine/process/outputs/signal.fixture';
import { Participant } from 'test/helpers/guests';
import { Preview } from 'test/helpers/preview';
import { SoundServer } from 'test/helpers/sound-server';
import { waitFor } from 'test/helpers/studio';
import { startOnlineServices } from 'test/stand-ins/online-services';
import { sleep } from 'util/time';
import { frameRate, places, startFedDevices } from './studio/fed-devices';
import { median } from './studio/median';

/** The sender raises its rate, and two sender reports bring sound and picture together. */
const settlingSeconds = 15;
const seconds = 20;

type Seen = { place: number; time: number }[];

/** Runs in the thread that paints the preview: notes when the screen gets the green mark at another place. */
function watchMarks(places: number) {
  // The function is sent to the worker as text, so it can use nothing from this module; the number
  // of places comes in as an argument.
  const { prototype } = OffscreenCanvasRenderingContext2D;
  const paint = prototype.putImageData as (picture: ImageData, ...place: number[]) => void;
  const seen: Seen = [];
  let last = -1;
  prototype.putImageData = function (picture: ImageData, ...where: number[]) {
    paint.call(this, picture, ...where);
    const { width, height, data } = picture;
    const row = data.subarray(width * (height >> 1) * 4);
    // Finds, along the middle row, the first pixel in which a channel is strong (170 or more) and
    // the next one weak (100 or less). A colour that is absent gives the full width.
    const [red, green, blue] = [0, 1, 2].map(channel => {
      let x = 0;
      while (x < width && (row[x * 4 + channel] < 170 || row[x * 4 + ((channel + 1) % 3)] > 100))
        x++;
      return x;
    });
    // Green is located relative to red and blue, so the size and position of the picture do not
    // matter. With 7 places, red at 100, green at 300 and blue at 500 give 0.5 * 8 - 1 = 3.
    const place = Math.round(((green - red) / (blue - red)) * (places + 1)) - 1;
    // The negated range also turns away NaN, which comes out when none of the colours is found.
    if (place === last || !(place >= 0 && place < places)) return;
    last = place;
    // The pixels are only put on the canvas here; the time is taken in the next animation frame.
    requestAnimationFrame(() =>
      seen.push({ place, time: performance.timeOrigin + performance.now() }),
    );
  };
  // Hands over the list and empties it in one step, so no sighting is returned twice.
  Object.assign(globalThis, { takeSeen: () => seen.splice(0) });
}

async function meet(host: Participant, guest: Participant) {
  await Promise.all([host.prepare('twitch'), guest.prepare('youtube')]);
  await guest.chooseTestMicrophone();
  await host.ask('GuestCam', 'actions.return.setProduceOk()');
  // The guest can only join with the host's hash, and the host can only show the guest once its
  // source is known.
  const hash = await host.ask<string>('GuestCam', 'state.inviteHash');
  await guest.ask('GuestCam', `actions.return.joinAsGuest('${hash}')`);
  await guest.ask('GuestCam', 'actions.return.setProduceOk()');
  await guest.ask('Windows', 'closeChildWindow()');
  const sourceId = await waitFor('the guest', () =>
    host.ask('GuestCam', 'state.guests[0]?.sourceId'),
  );
  await host.ask('GuestCam', `setVisibility('${sourceId}', true)`);
}

/** From a frame that enters the guest's studio as its webcam until the host's screen gets it. */
async function run() {
  const [online, sound, fed] = await Promise.all([
    startOnlineServices(),
    SoundServer.start(),
    startFedDevices(),
  ]);
  const { environment } = online;
  const [host, guest] = await Promise.all([
    Participant.start({
      environment: { ...environment, ...sound.environment },
      devices: { webcam: ['-f', 'lavfi', '-i', 'color=blue:s=640x360:r=30'] },
    }),
    Participant.start({ environment, devices: fed.devices }),
  ]);
  try {
    await meet(host, guest);
    const { page } = await Preview.find(host.studio);
    const painter = page.workers().find(worker => worker.url().includes('/painter'))!;
    await painter.evaluate(watchMarks, places);
    const takeSeen = () =>
      painter.evaluate(() => (globalThis as unknown as { takeSeen(): Seen }).takeSeen());
    const readSkipped = () => host.ask<number>('Performance', 'state.numberSkippedFrames');
    await sleep(settlingSeconds * 1000);

    let seen: Seen = [];
    let skipped = 0;
    const file = await host.record(async () => {
      await sleep(3000);
      // Taking the list here throws away what was seen before the measured span.
      const [before] = await Promise.all([readSkipped(), takeSeen()]);
      await sleep(seconds * 1000);
      seen = await takeSeen();
      skipped = (await readSkipped()) - before;
    });
    // Less than one second's worth of frames is an error. It also keeps an empty list from the
    // calculations below.
    if (seen.length < frameRate)
      throw new Error(`The preview showed ${seen.length} of the guest's frames`);

    // If a place was sent more than once, the latest sending before the sighting counts.
    const delays = seen.map(
      ({ place, time }) =>
        time - fed.sent.findLast(it => it.place === place && it.time < time)!.time,
    );
    // Marks bound intervals, one fewer than themselves: 581 marks over 20 seconds make 29 a
    // second.
    const rate = ((seen.length - 1) * 1000) / (seen.at(-1)!.time - seen[0].time);
    const { soundOffsets } = await inspect(file);
    const range = (all: number[]) =>
      `${Math.min(...all).toFixed(0)} to ${Math.max(...all).toFixed(0)} ms`;
    return {
      figure: median(delays),
      notes: [
        `${delays.length} frames took ${range(delays)}, with the guest's own studio`,
        `${rate.toFixed(1)} frames a second in the preview (goal 28)`,
        `${skipped} frames skipped in the recording (goal 0)`,
        `sound ${median(soundOffsets)?.toFixed(0)} ms after the picture in the recording, through the desktop's sound (goal 100); ${soundOffsets.length} beeps: ${range(soundOffsets)}`,
      ],
    };
  } finally {
    // The studios stop before the devices and services that they use.
    await Promise.all([host.stop(), guest.stop()]);
    fed.close();
    await Promise.all([sound.stop(), online.stop()]);
  }
}

export default { name: 'guest', goal: 150, unit: 'ms', run };
