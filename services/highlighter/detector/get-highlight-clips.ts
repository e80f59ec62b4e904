/*
 * Starts the detector as a child process and turns what it prints into callbacks and one list of
 * highlights. Output is collected in a buffer, cut into frames and passed to `handle`, which
 * ignores messages of an unexpected shape. The promise is settled by whichever comes first: the
 * highlights, the cancel, a failed start or the end of the process. The answer doesn't stop the
 * process, so later output is still read.
 */
import { clamp } from 'util/clamp';
import { ProcessTree } from 'util/process-tree';
import { isRecord } from 'util/records';
import type { EGame } from '../games';
import type { AiHighlight, Milestone } from '../models';
import {
  isNumber,
  MessageBufferHandler,
  parseAiHighlighterMessage,
  readHighlights,
} from './messages';
import { AiHighlighterUpdater } from './updater';

const cancelMessage = 'Highlight generation canceled';

/** Characters of one run's error output that reach the log. */
const logLimit = 2 ** 18;

const notStarted = (error: Error) =>
  new Error(`Child process threw an error. Error message: ${error.message}.`);

/**
 * Runs the detector over a recording. Fulfilled as soon as it has named the highlights. It is somebody
 * else's program: what it prints is checked, and it ends with all that it has started.
 */
export function getHighlightClips(
  videoUri: string,
  userId: string,
  renderHighlights?: (highlights: AiHighlight[]) => unknown,
  cancelSignal?: AbortSignal,
  progressUpdate?: (progress: number) => void,
  milestonesPath?: string,
  milestoneUpdate?: (milestone: Milestone) => void,
  game?: EGame,
): Promise<AiHighlight[]> {
  return new Promise((resolve, reject) => {
    // A signal that is already aborted fires no event, so it is checked here. A throw inside the
    // executor rejects the promise.
    if (cancelSignal?.aborted) throw new Error(cancelMessage);
    console.info(`Get highlight clips for ${videoUri}`);
    console.info('Start Ai analysis');
    let detector: ReturnType<typeof AiHighlighterUpdater.startHighlighterProcess>;
    try {
      detector = AiHighlighterUpdater.startHighlighterProcess(
        videoUri,
        userId,
        milestonesPath,
        game,
      );
    } catch (error) {
      throw notStarted(error as Error);
    }
    const tree = new ProcessTree(detector);
    const buffer = new MessageBufferHandler();

    function handle(message: unknown) {
      if (!isRecord(message)) return;
      const { type, json } = message;
      if (type === 'highlights' && Array.isArray(json)) {
        const highlights = readHighlights(json);
        console.info('call Render highlights:', highlights.length);
        renderHighlights?.(highlights);
        resolve(highlights);
      }
      if (!isRecord(json)) return;
      const { progress, name } = json;
      // A report of 140 arrives as 100; one that isn't a finite number is dropped.
      if (type === 'progress' && isNumber(progress)) progressUpdate?.(clamp(progress, 0, 100));
      if (type === 'milestone' && typeof name === 'string') milestoneUpdate?.({ ...json, name });
    }

    // Still active after the answer, when it stops the process but the rejection has no effect.
    cancelSignal?.addEventListener('abort', () => {
      console.info('ending highlighter process');
      buffer.clear();
      tree.stop('SIGINT');
      reject(new Error(cancelMessage));
    });
    // Decoding on the stream keeps characters whole that are split between two chunks. Frames may
    // be split as well, which the buffer takes care of.
    detector.stdout?.setEncoding('utf8').on('data', (text: string) => {
      if (cancelSignal?.aborted) return;
      buffer.appendToBuffer(text);
      for (const frame of buffer.extractCompleteMessages())
        handle(parseAiHighlighterMessage(frame));
    });
    let logged = 0;
    detector.stderr?.setEncoding('utf8').on('data', (text: string) => {
      if (logged < logLimit) console.info('Debug logs:', text);
      logged += text.length;
    });
    detector.on('error', error => reject(notStarted(error)));
    // After the highlights this rejection changes nothing; without them even exit code 0 is a
    // failure. The code ends up as `error_code` in the recorded event.
    detector.on('close', (code, signal) => {
      const failure = new Error(`Child process exited with code ${code} and signal ${signal}`);
      reject(Object.assign(failure, { code: code ?? undefined, signal: signal ?? undefined }));
    });
  });
}
