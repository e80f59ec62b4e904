import { mkdtempSync, rmSync } from 'node:fs';
import { availableParallelism, tmpdir } from 'node:os';
import { join } from 'node:path';
import { context, program } from 'engine/process/pictures/records.fixture';
import { sleep } from 'util/time';
import { Engine } from './engine/engine';
import { busyScene } from './engine/scene';

const settleSeconds = 3;
const seconds = 27;

/** Composes and records 1080p at 60 frames a second, and compares the work to x264's own. */
async function run() {
  const folder = mkdtempSync(join(tmpdir(), 'compose-'));
  const engine = new Engine();
  try {
    await engine.report('ready');
    engine.apply(context(1, 1920, 1080, 60), ...busyScene(10, folder, 1920), program(10));
    await sleep(1000);
    engine.apply({
      op: 'start-output',
      start: {
        output: 'recording',
        context: 1,
        file: {
          folder,
          nameFormat: 'recording',
          format: 'mkv',
          overwriteIfExists: true,
          withoutSpaces: false,
        },
        encoderOf: 'recording',
        video: {
          encoder: 'x264',
          preset: 'veryfast',
          rateControl: 'CBR',
          bitrate: 8000,
          crf: 23,
          keyframeSeconds: 2,
          profile: '',
          tune: '',
          options: '',
          width: 1920,
          height: 1080,
        },
        audio: [{ track: 1, bitrate: 160, name: '' }],
        split: null,
      },
    });
    await engine.report('output', ({ info }) => info.signal === 'start');
    await sleep(settleSeconds * 1000);
    const before = await engine.report('figures');
    const timesBefore = engine.processorTimes();
    await sleep(seconds * 1000);
    const timesAfter = engine.processorTimes();
    const after = await engine.report('figures');

    const cores = new Map<string, number>();
    for (const [command, time] of timesAfter) {
      const kind = command.includes('libx264') ? 'x264' : command ? 'decoders' : 'engine';
      const spent = (time - (timesBefore.get(command) ?? 0)) / seconds;
      cores.set(kind, (cores.get(kind) ?? 0) + spent);
    }
    const all = [...cores.values()].reduce((sum, value) => sum + value, 0);
    const skipped = after.contexts[0].skippedFrames - before.contexts[0].skippedFrames;
    const encoded = after.contexts[0].encodedFrames - before.contexts[0].encodedFrames;
    const shares = [...cores].map(([kind, value]) => `${kind} ${value.toFixed(2)}`).join(', ');
    return {
      figure: all / (cores.get('x264') ?? Number.NaN),
      notes: [
        `cores: ${shares}; the machine has ${availableParallelism()}`,
        `frames after the third second: ${encoded} encoded, ${skipped} skipped (goal 0)`,
      ],
    };
  } finally {
    await engine.close();
    rmSync(folder, { recursive: true });
  }
}

export default { name: 'compose', goal: 2.3, unit: 'times x264', run };
