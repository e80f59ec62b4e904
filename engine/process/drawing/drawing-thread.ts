/** Draws and decodes beside the thread that composes. */
import { parentPort } from 'node:worker_threads';
import { drawing } from './drawing';
import type { Answer, Question } from './drawing-client';

parentPort?.on('message', async ({ id, task, values }: Question) => {
  const answer: Answer = { id };
  try {
    answer.picture = await (drawing[task] as (...values: unknown[]) => Promise<Answer['picture']>)(
      ...values,
    );
  } catch (error) {
    answer.error = (error as Error).message;
  }
  const pixels = answer.picture?.pixels.buffer;
  parentPort?.postMessage(answer, pixels ? [pixels as ArrayBuffer] : []);
});
