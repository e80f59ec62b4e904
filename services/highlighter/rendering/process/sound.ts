/*
 * Makes the sound of a reel with ffmpeg, in stages that hand each other FLAC files. First the
 * sound of each clip is cut out, several at a time; then the clips are joined with crossfades or
 * hard cuts; last, if there is music, it is mixed in. Lengths are counted in samples worked out
 * from the planned frames, so the sound keeps step with the picture. Each stage deletes its input
 * files only after the next one has succeeded.
 */
import { rm } from 'node:fs/promises';
import { availableParallelism } from 'node:os';
import { join } from 'node:path';
import { pmap } from 'util/pmap';
import { asFile, type FfmpegArguments, startFfmpeg } from '../../ffmpeg';
import { AudioMixError, AudioReadError } from '../errors';
import type { RenderingOrder } from '../plan';

const sampleRate = 48_000;
const stereo = `aformat=sample_rates=${sampleRate}:channel_layouts=stereo`;

const writeFlac = (path: string, args: FfmpegArguments) =>
  startFfmpeg([...args, '-sample_fmt', 's32', '-c:a', 'flac', '-y', asFile(path)]).ended;

/**
 * A file that can't be removed is only logged, so that cleaning up never makes the export fail.
 */
const remove = (path: string) =>
  rm(path).catch(error => console.log(`Can't remove ${path}: ${error}`));

/** Exactly that long: what is missing is silence. */
const cutTo = (samples: number) => `apad,atrim=end_sample=${samples},asetpts=N/SR/TB`;

/** The trimmed sound of one clip. */
export class AudioSource {
  constructor(
    readonly sourcePath: string,
    readonly startTrim: number,
    readonly samples: number,
    readonly outPath: string,
  ) {}

  async extract() {
    // Sound that begins late or has gaps stays in its place.
    const inStep = `aresample=${sampleRate}:async=1:min_hard_comp=0.01:first_pts=0`;
    // The order of the filters matters: gaps are filled by the timestamps, which `asetpts` then
    // replaces by a plain count of samples. The other way round, the gaps would be lost.
    await writeFlac(this.outPath, [
      ...['-ss', this.startTrim.toFixed(6), '-i', asFile(this.sourcePath), '-map', '0:a:0'],
      ...['-af', `${inStep},${stereo},asetpts=N/SR/TB,${cutTo(this.samples)}`],
    ]).catch(error => {
      console.error('Highlighter audio export error', `${error}`);
      throw new AudioReadError(this.sourcePath, error);
    });
  }

  cleanup() {
    return remove(this.outPath);
  }
}

/**
 * Gives a handler for `catch` that logs and throws again, so the export still rejects.
 */
const failToMix = (message: string) => (error: unknown) => {
  console.error(message, `${error}`);
  throw new AudioMixError('', error);
};

interface JoinedClip {
  /** Null for a clip without sound. */
  audioSource: AudioSource | null;
  samples: number;
  /** How many of them fade into the next clip. */
  overlap: number;
}

export class AudioCrossfader {
  constructor(
    readonly outputPath: string,
    readonly clips: JoinedClip[],
  ) {}

  async export() {
    // Silence is an input, too: ffmpeg 7 breaks off when a graph goes on alone after all its inputs.
    const inputs = this.clips.flatMap(({ audioSource }) => [
      ...['-threads', 1, ...(audioSource ? [] : ['-f', 'lavfi'])],
      ...['-i', audioSource ? asFile(audioSource.outPath) : `anullsrc=r=${sampleRate}:cl=stereo`],
    ]);
    // Silence from `anullsrc` never ends, so the cut is what gives it a length. Three clips get
    // the labels joined0, clip1 and clip2.
    const chains = this.clips.map(
      ({ samples }, index) =>
        `[${index}:a]${cutTo(samples)}[${index === 0 ? 'joined' : 'clip'}${index}]`,
    );
    // Each join takes the result so far and the next clip, and a lone clip needs none. A crossfade
    // shortens the sum by its overlap, as in the picture; it needs at least one sample, hence
    // `concat` for hard cuts. The last clip has nothing to fade into.
    const joins = this.clips.slice(0, -1).map(({ overlap }, index) => {
      const filter = overlap > 0 ? `acrossfade=ns=${overlap}:c1=tri:c2=tri` : 'concat=v=0:a=1';
      return `[joined${index}][clip${index + 1}]${filter},asetpts=N/SR/TB[joined${index + 1}]`;
    });
    await writeFlac(this.outputPath, [
      ...inputs,
      ...['-filter_complex', [...chains, ...joins].join(';'), '-map', `[joined${joins.length}]`],
    ]).catch(failToMix('Highlighter audio crossfade error'));
  }

  cleanup() {
    return remove(this.outputPath);
  }
}

interface MixInput {
  path: string;
  /** Its weight. */
  volume: number;
  /**
   * Repeats the input without end, so it must not be set for the first one, which decides the
   * length.
   */
  loop: boolean;
}

/** The mix lasts as long as its first input. */
export class AudioMixer {
  constructor(
    readonly outputPath: string,
    readonly inputs: MixInput[],
  ) {}

  async export() {
    const { inputs } = this;
    // The parts are joined without a separator, so the semicolons stand in the chains themselves.
    // By default `amix` divides by the sum of the weights: 1 and 0.5 become two thirds and one
    // third.
    const graph = [
      ...inputs.map((_, index) => `[${index}:a:0]${stereo}[input${index}];`),
      ...inputs.map((_, index) => `[input${index}]`),
      `amix=inputs=${inputs.length}:duration=first`,
      `:weights=${inputs.map(({ volume }) => volume).join(' ')}[mix]`,
    ];
    await writeFlac(this.outputPath, [
      ...inputs.flatMap(({ path, loop }) => ['-stream_loop', loop ? -1 : 0, '-i', asFile(path)]),
      ...['-filter_complex', graph.join(''), '-map', '[mix]'],
    ]).catch(failToMix('Highlighter audio mix error'));
  }

  cleanup() {
    return remove(this.outputPath);
  }
}

/** Gives the file with the sound of the whole reel. It lies in the work folder. */
export async function makeSound(order: RenderingOrder, signal: AbortSignal): Promise<string> {
  const { workFolder, music, options } = order;
  // At 30 frames a second, 90 frames give 144000 samples.
  const toSamples = (frames: number) => Math.round((frames * sampleRate) / options.fps);
  const clips = order.clips.map(({ sourcePath, startTrim, hasAudio, frames, overlap }, index) => {
    const samples = toSamples(frames);
    // The index keeps clips from the same source apart.
    const path = join(workFolder, `${index}-audio.flac`);
    const audioSource = hasAudio ? new AudioSource(sourcePath, startTrim, samples, path) : null;
    return { audioSource, samples, overlap: toSamples(overlap) };
  });
  // Checked before each clip, so that no further extraction starts after the signal. One that
  // already runs is not stopped here.
  const extract = ({ audioSource }: JoinedClip) => {
    signal.throwIfAborted();
    return audioSource?.extract();
  };
  await pmap(clips, extract, { concurrency: availableParallelism() });

  signal.throwIfAborted();
  const joined = new AudioCrossfader(join(workFolder, 'reel-concat.flac'), clips);
  await joined.export();
  // The crossfade reads these files, so they must stay until it has ended.
  await Promise.all(clips.map(({ audioSource }) => audioSource?.cleanup()));
  if (!music) return joined.outputPath;

  signal.throwIfAborted();
  const mixed = join(workFolder, 'reel-mix.flac');
  // The reel comes first because the mix takes its length from there, however long the music is.
  await new AudioMixer(mixed, [
    { path: joined.outputPath, volume: 1, loop: false },
    { ...music, loop: true },
  ]).export();
  // Only now is the joined file no longer needed. Without music it is the result itself and stays.
  await joined.cleanup();
  return mixed;
}
