/*
 * Exports the same three clips with two transitions and sets their times against a single ffmpeg
 * command that joins the clips without any. The "Fade" export runs first because its number of
 * frames decides how long the plain command encodes. The figure is its time divided by that of the
 * command.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { ffmpeg } from 'services/highlighter/clips.fixture';
import { exportAsStandard, makeReplays, standard, timed } from './reel/standard';

/** Compares an export to one command that decodes and encodes as many frames of the same clips. */
async function run() {
  const folder = mkdtempSync(join(tmpdir(), 'bench-reel-'));
  try {
    const clips = await makeReplays(folder);
    const fade = await exportAsStandard(clips, 'fade', folder);
    const frames = fade.result.currentFrame;
    // `-t` cuts the joined clips to the length of the export: 1740 frames at 30 a second would be
    // 58 s. The shared frame rate and preset keep the work comparable.
    const plain = await timed(() =>
      ffmpeg(
        ...clips.flatMap(clip => ['-i', clip]),
        ...['-filter_complex', `concat=n=3:v=1:a=1[all][sound];[all]fps=${standard.fps}[picture]`],
        ...['-map', '[picture]', '-map', '[sound]', '-t', frames / standard.fps],
        ...['-c:v', 'libx264', '-preset', standard.preset, '-crf', 21, '-b:a', '128k'],
        ...['-movflags', 'faststart', join(folder, 'plain.mp4')],
      ),
    );
    const cube = await exportAsStandard(clips, 'cube', folder);
    const [withFade, withCube, alone] = [fade, cube, plain].map(({ seconds }) =>
      seconds.toFixed(1),
    );
    return {
      figure: fade.seconds / plain.seconds,
      notes: [
        `with "Cube": ${(cube.seconds / plain.seconds).toFixed(2)} times (goal 1.8)`,
        `${frames} frames: "Fade" ${withFade} s, "Cube" ${withCube} s, one command ${alone} s`,
      ],
    };
  } finally {
    rmSync(folder, { recursive: true });
  }
}

export default { name: 'reel', goal: 1.3, unit: 'times ffmpeg', run };
