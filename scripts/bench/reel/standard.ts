/*
 * Makes the clips and runs the timed export that the reel benchmarks share, so that their numbers
 * rest on the same material and options. The clips differ in hue, by 120 degrees each, and in
 * tone: 440, 880 and 1320 Hz.
 */
import { join } from 'node:path';
import { makeClip } from 'services/highlighter/clips.fixture';
import { exportReel, renderingEntry } from 'services/highlighter/rendering/export.fixture';

export const standard = { width: 1920, height: 1080, fps: 30, preset: 'medium' };

/** Three replays of 20 s, 1080p at 60 frames a second. */
export const makeReplays = (folder: string) =>
  Promise.all(
    [0, 1, 2].map(number =>
      makeClip(join(folder, `replay-${number}.mp4`), {
        seconds: 20,
        picture: `testsrc2=s=1920x1080:r=60,hue=h=${number * 120}`,
        sound: `sine=${440 * (number + 1)}:r=48000`,
        more: ['-preset', 'veryfast', '-b:v', '8M', '-ac', '2', '-colorspace', 'bt709'],
      }),
    ),
  );

export async function timed<Result>(work: () => Promise<Result>) {
  const began = performance.now();
  const result = await work();
  return { result, seconds: (performance.now() - began) / 1000 };
}

/**
 * The transition also names the file, so exporting twice with one type into a folder uses the same
 * path.
 */
export function exportAsStandard(clips: string[], type: string, folder: string) {
  process.env.TARVO_RENDERING_ENTRY = renderingEntry;
  const file = join(folder, `${type}.mp4`);
  return timed(() =>
    exportReel({ clips, file, options: standard, transition: { type, duration: 1 } }),
  );
}
