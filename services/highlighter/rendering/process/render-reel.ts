import { throttle } from 'util/time';
import { frameBytes } from '../export-options';
import { FrameSource } from '../frame-source';
import type { PlannedClip, RenderingOrder, RenderingReport } from '../plan';
import { fade } from './fade';
import { FrameWriter } from './frame-writer';
import { makeSound } from './sound';
import { framesAtOnce, TransitionBrowser } from './transition-browser';

const progressEveryMs = 100;

type Report = (message: RenderingReport) => void;

const needsBrowser = ({ overlap, transition }: PlannedClip) => overlap > 0 && transition !== 'fade';

/** Where a decoder has fewer frames than the plan, its last one is repeated. */
async function nextFrame(source: FrameSource) {
  await source.readNextFrame();
  return source.readBuffer;
}

/** Each frame stays as it is until the next one is asked for. At most two decoders run at a time. */
async function* framesOf({ clips, options }: RenderingOrder, browser: TransitionBrowser | null) {
  const sources = clips.map(
    ({ sourcePath, duration, startTrim, endTrim, colourMatrix }) =>
      new FrameSource(sourcePath, duration, startTrim, endTrim, options, colourMatrix),
  );
  const mixed = new Uint8Array(frameBytes(options));
  const lastInBrowser = clips.findLast(needsBrowser);

  for (const [index, clip] of clips.entries()) {
    const [source, following] = sources.slice(index);
    const { frames, overlap, transition } = clip;
    following?.start();
    const alone = frames - overlap - (clips[index - 1]?.overlap ?? 0);
    for (let frame = 0; frame < alone; frame++) yield nextFrame(source);
    const drawings: Promise<Uint8Array>[] = [];
    for (let frame = 0; frame < overlap; frame++) {
      const [from, to] = await Promise.all([source, following].map(nextFrame));
      if (browser && needsBrowser(clip)) {
        drawings.push(browser.draw(transition, from, to, frame / overlap));
        if (drawings.length > framesAtOnce) yield drawings.shift()!;
      } else yield fade(from, to, frame / overlap, mixed);
    }
    yield* drawings;
    if (source.currentFrame < frames) {
      console.log(`Padding with repeated frame: ${source.currentFrame} of ${frames} came`);
    }
    source.end();
    if (clip === lastInBrowser) browser?.close();
  }
}

async function write(
  frames: AsyncIterable<Uint8Array>,
  writer: FrameWriter,
  report: Report,
  signal: AbortSignal,
) {
  let written = 0;
  const reportProgress = () => report({ report: 'progress', frames: written });
  const reportAtTimes = throttle(progressEveryMs, reportProgress);
  for await (const frame of frames) {
    signal.throwIfAborted();
    await writer.writeNextFrame(frame);
    written++;
    reportAtTimes();
  }
  reportProgress();
  console.log('Out of sources, closing file');
  await writer.end();
}

/**
 * Rejects at the first failure of any of its programs; those that still run are the caller's to end.
 * After the signal it starts nothing that writes.
 */
export async function renderReel(order: RenderingOrder, report: Report, signal: AbortSignal) {
  const { clips, output, totalFrames, options } = order;
  // It gets ready while the sound is made.
  const browser = clips.some(needsBrowser) ? new TransitionBrowser(order) : null;
  const failures = browser ? [browser.failure] : [];
  const sound = await Promise.race([makeSound(order, signal), ...failures]);
  report({ report: 'sound-done' });

  const writer = new FrameWriter(output, sound, totalFrames / options.fps, options);
  const written = write(framesOf(order, browser), writer, report, signal);
  await Promise.race([written, writer.failure, ...failures]);
}
