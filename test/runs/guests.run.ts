import { decode } from 'fast-png';
import { Dialog } from 'test/helpers/dialog';
import { answerBox } from 'test/helpers/editor';
import { decodeRaw, readColors, readSound } from 'test/helpers/film';
import { Participant } from 'test/helpers/guests';
import { Preview } from 'test/helpers/preview';
import { SoundServer, toneLevel } from 'test/helpers/sound-server';
import { waitFor } from 'test/helpers/studio';
import { type OnlineServices, startOnlineServices } from 'test/stand-ins/online-services';
import { sleep } from 'util/time';
import { afterAll, beforeAll, expect, test } from 'vitest';

const tone = 1000;
const webcam = (colour: string, size: string) => [
  '-f',
  'lavfi',
  '-i',
  `color=${colour}:s=${size}:r=5`,
];

let online: OnlineServices;
let sound: SoundServer;
let host: Participant;
let guest: Participant;
let hostWindow: Dialog;
let guestWindow: Dialog;

const soon = <T>(read: () => Promise<T> | T) => expect.poll(read, { timeout: 40_000 });
const hasOpenWebcam = ({ studio }: Participant) =>
  studio.processes.some(({ command }) => /^ffmpeg .* color=/.test(command));

beforeAll(async () => {
  [online, sound] = await Promise.all([startOnlineServices(), SoundServer.start()]);
  const { environment } = online;
  [host, guest] = await Promise.all([
    Participant.start({
      environment: { ...environment, ...sound.environment },
      devices: { webcam: webcam('0x2040c0', '320x240') },
    }),
    Participant.start({
      environment,
      devices: {
        webcam: webcam('0xc03020', '640x360'),
        microphone: ['-f', 'lavfi', '-i', `aevalsrc=0.25*sin(2*PI*${tone}*t):s=48000:c=stereo`],
      },
    }),
  ]);
  const video = { fpsNum: 10, fpsDen: 1, outputWidth: 320, outputHeight: 180 };
  await Promise.all([
    host.prepare('twitch', video),
    guest.prepare('youtube', video),
    // Loading the server's library must not count against the 10 s that a studio waits for an answer.
    online.guestRooms.openTransport(),
  ]);
  await guest.chooseTestMicrophone();
  [hostWindow, guestWindow] = await Promise.all([
    Dialog.find(host.studio),
    Dialog.find(guest.studio),
  ]);
  // A guest's tab waits for the start of a browser that gets the processors last.
  for (const { page } of [hostWindow, guestWindow]) page.setDefaultTimeout(60_000);
}, 180_000);
afterAll(async () => {
  await Promise.all([host.stop(), guest.stop()]);
  await Promise.all([sound.stop(), online.stop()]);
});

test('a guest joins by the link, and sends nothing before the start', async () => {
  await host.ask('Sources', 'showGuestCamProperties()');
  await hostWindow.button('Get Started').click();
  const link = await waitFor('the link', () => hostWindow.field('Invite URL').inputValue());

  await guest.ask('ProtocolLinks', `handleLink('tarvo://join/${link.split('/j/')[1]}')`);
  await guestWindow.button('Get Started').click();
  await guestWindow.page.getByText("You're about to join ann").waitFor();
  await soon(() => online.guestRooms.socketIds).toHaveLength(2);
  expect(online.guestRooms.requests).toEqual([]);
  expect([host, guest].map(hasOpenWebcam)).toEqual([false, false]);

  await guestWindow.button('Start Pairview').click();
  await hostWindow.page.getByRole('tab', { name: 'Ann Plays' }).click();
}, 120_000);

test('the recording has the guest’s colour and tone after "Show on Stream", and not before', async () => {
  const speakers = sound.listen('speakers');
  const preview = await Preview.find(host.studio);
  const guestColour = [0xc0, 0x30, 0x20] as const;
  // In the host's window the guest is there already.
  await soon(() => colourOfDisplay(hostWindow)).toSatisfy((seen: number[]) =>
    isNear(seen, guestColour),
  );

  const file = await host.record(async () => {
    await sleep(2000);
    await soon(() => speakers.samples().length).toBeGreaterThan(48_000);
    expect(speakers.samples().every(sample => sample === 0)).toBe(true);
    await hostWindow.button('Show on Stream').dblclick({ delay: 200 });
    await preview.shows(640, 360, [...guestColour]);
    await soon(() => speakers.level(tone)).toBeGreaterThan(0.1);
    await sleep(2000);
  });
  await speakers.stop();

  const [colours, samples] = await Promise.all([readColors(file), readSound(file)]);
  expect(colours.slice(0, 10).filter(colour => !isNear(colour, [0, 0, 0]))).toEqual([]);
  expect(toneLevel(samples.subarray(0, 48_000), tone)).toBeLessThan(0.001);
  const middleOfGuest = ['-vf', 'crop=2:2:iw/3:ih/3', '-pix_fmt', 'rgb24', '-f', 'rawvideo'];
  const last = [...(await decodeRaw(file, ...middleOfGuest)).subarray(-3)];
  expect(last).toSatisfy((seen: number[]) => isNear(seen, guestColour));
  // On a busy machine the sound has gaps.
  const levels = Array.from({ length: samples.length / 12_000 }, (_, quarter) =>
    toneLevel(samples.subarray(quarter * 12_000, (quarter + 1) * 12_000), tone),
  );
  expect(Math.max(...levels)).toBeGreaterThan(0.1);

  const notice = hostWindow.page.getByText("Your viewers don't hear this guest");
  expect(await notice.count()).toBe(0);
  const desktop = `views.sourcesForCurrentScene.find(({ type }) => type === 'wasapi_output_capture')`;
  await host.ask('Audio', `${desktop}.setMuted(true)`);
  await notice.waitFor();
  await host.ask('Audio', `${desktop}.setMuted(false)`);
  await notice.waitFor({ state: 'hidden' });
}, 120_000);

test('the guest’s preview shows the host’s webcam, fitted in; also after the engine has ended', async () => {
  const preview = await Preview.find(guest.studio);
  const showHost = async () => {
    await guestWindow.page.getByRole('tab', { name: 'ann' }).click();
    await guestWindow.button('Show on Stream').click();
    await preview.shows(640, 360, [0x20, 0x40, 0xc0]);
  };
  await showHost();
  await preview.shows(100, 360, [0, 0, 0]);

  const engine = guest.studio.processes.find(({ command }) =>
    command.includes('dist/engine/main'),
  )!;
  const { streams } = online.guestRooms;
  const before = [...streams.keys()];
  process.kill(engine.pid, 'SIGKILL');
  await waitFor(
    'new streams of both',
    () => streams.size === 2 && !before.some(streamId => streams.has(streamId)),
    90_000,
  );
  await guestWindow.button('Hide on Stream').waitFor({ state: 'hidden' });
  await showHost();
}, 120_000);

test('"Disconnect" empties the source, ends the link, and nothing is sent any more', async () => {
  const { guestRooms } = online;
  const { hash } = guestRooms;
  const preview = await Preview.find(host.studio);
  await hostWindow.page.getByRole('tab', { name: 'Ann Plays' }).click();
  await hostWindow.button('Show on Stream').click();
  await preview.shows(640, 360, [0xc0, 0x30, 0x20]);

  await hostWindow.button('Disconnect').click();
  await answerBox(hostWindow.page, 'disconnect Ann Plays?', 'OK');
  await preview.shows(640, 360, [0, 0, 0]);
  await soon(() => guestRooms.hash).not.toBe(hash);
  await soon(() => [host, guest].map(hasOpenWebcam)).toEqual([false, false]);
  await soon(async () => {
    const { packets } = guestRooms;
    await sleep(500);
    return guestRooms.packets - packets;
  }).toBe(0);

  await hostWindow.button('Stop Pairview').click();
  await soon(() => host.ask('GuestCam', 'state.produceOk')).toBe(false);
  await soon(() => host.ask('Windows', 'state.child.isShown')).toBe(false);

  for (const { studio } of [host, guest]) {
    expect(studio.log).toContain('func_create_send_transport');
    expect(studio.log).not.toMatch(/"(password|credential)"/);
    expect(online.secrets.filter(secret => studio.log.includes(secret))).toEqual([]);
  }
}, 120_000);

const isNear = (seen: number[], colour: readonly number[]) =>
  colour.every((value, channel) => Math.abs(seen[channel] - value) <= 8);

async function colourOfDisplay({ page }: Dialog) {
  const { x, y, width, height } = (await page.locator('.display').boundingBox())!;
  const clip = { x: x + width / 2, y: y + height / 2, width: 1, height: 1, scale: 1 };
  return [...decode(await host.studio.screenshot('child', clip)).data.slice(0, 3)];
}
