import { copyFileSync, readdirSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { makeFolder } from 'test/helpers/folder';
import { beforeAll, expect, test, vi } from 'vitest';
import { distance, ffmpeg, makeClip, pathWithoutIdling, readFrames } from '../clips.fixture';
import { getVideoResolution } from '../video-info';
import { RenderingClip } from './rendering-clip';

const userData = join(makeFolder(), '100%d');
vi.mock('shell/client/ipc', () => ({ getStartRecord: () => ({ paths: { userData } }) }));
beforeAll(() => void vi.stubEnv('PATH', pathWithoutIdling(makeFolder())));

const options = { width: 64, height: 36, fps: 30, preset: 'ultrafast' };

async function spriteOf(path: string) {
  const clip = new RenderingClip(path);
  await clip.init();
  return clip.frameSource!.scrubJpg!;
}

test('a sprite shows the whole clip, and belongs to one file as it is now', async () => {
  const picture = "color=red:s=64x36:r=30,drawbox=c=blue:t=fill:enable='gte(t,1)'";
  const [one, namesake] = await Promise.all(
    [0, 1].map(() => makeClip(join(makeFolder(), 'é #1?.mp4'), { seconds: 2, picture })),
  );
  const sprite = await spriteOf(one);
  const copy = join(makeFolder(), 'sprite.jpg');
  copyFileSync(sprite, copy);
  expect(await getVideoResolution(copy)).toEqual({ width: 6400, height: 180 });
  const [at] = await readFrames(copy, 20, 2);
  for (const x of [0, 0.45]) expect(distance(at(x, 0), [255, 0, 0])).toBeLessThan(12);
  for (const x of [0.55, 0.99]) expect(distance(at(x, 0), [0, 0, 255])).toBeLessThan(12);

  const { ino } = statSync(sprite);
  expect(statSync(await spriteOf(one)).ino).toBe(ino);
  await spriteOf(namesake);
  await spriteOf(await makeClip(one, { seconds: 0.1 }));
  expect(readdirSync(join(userData, 'highlighter'))).toHaveLength(3);
});

test('the sprite of a long recording needs only its key frames', async () => {
  const picture = "color=red:s=64x36:r=1,drawbox=c=blue:t=fill:enable='gte(t,200)+mod(n,4)'";
  const more = ['-g', '4', '-sc_threshold', '0'];
  const long = await makeClip(join(makeFolder(), 'a.mp4'), { seconds: 400, picture, more });
  const copy = join(makeFolder(), 'sprite.jpg');
  copyFileSync(await spriteOf(long), copy);
  const [at] = await readFrames(copy, 20, 2);
  for (const x of [0, 0.45]) expect(distance(at(x, 0), [255, 0, 0])).toBeLessThan(12);
  for (const x of [0.55, 0.99]) expect(distance(at(x, 0), [0, 0, 255])).toBeLessThan(12);
});

test('a bright film of a phone is no paler than others', async () => {
  const picture = [
    'color=0xc83c28:s=64x36:r=5,format=gbrp',
    'zscale=tin=bt709:pin=bt709:min=gbr:rin=full:t=linear:p=bt709:m=gbr:npl=203,format=gbrpf32le',
    'zscale=tin=linear:pin=bt709:min=gbr:t=linear:p=bt2020:m=gbr',
    'zscale=tin=linear:pin=bt2020:min=gbr:t=arib-std-b67:p=bt2020:m=bt2020nc:r=limited:npl=203',
  ].join();
  const more = ['-pix_fmt', 'yuv420p10le', '-color_trc', 'arib-std-b67', '-colorspace', 'bt2020nc'];
  const film = await makeClip(join(makeFolder(), 'a.mp4'), { seconds: 1, picture, more });
  const copy = join(makeFolder(), 'sprite.jpg');
  copyFileSync(await spriteOf(film), copy);
  const [inSprite] = await readFrames(copy, 20, 2);
  expect(distance(inSprite(0.5, 0), [200, 60, 40])).toBeLessThan(20);

  const clip = new RenderingClip(film);
  await clip.reset(options);
  const { frameSource } = clip;
  await frameSource!.readNextFrame();
  const [luma, blue, red] = [0, 64 * 36, 64 * 36 * 1.25].map(at => frameSource!.readBuffer[at]);
  expect(distance([luma, blue, red], [91, 104, 192])).toBeLessThan(12);
  frameSource!.end();
});

test('a file that is gone is marked, and one that is no film fails', async () => {
  const folder = makeFolder();
  const clip = new RenderingClip(await makeClip(join(folder, 'a.mp4'), { seconds: 1 }));
  await clip.reset(options);
  expect(clip).toMatchObject({ duration: 1, hasAudio: false, deleted: false });
  rmSync(clip.sourcePath);
  await clip.reset(options);
  expect(clip.deleted).toBe(true);

  await ffmpeg('-f', 'lavfi', '-i', 'sine=d=1', join(folder, 'sound.mp4'));
  await expect(new RenderingClip(join(folder, 'sound.mp4')).init()).rejects.toThrow('no picture');
});
