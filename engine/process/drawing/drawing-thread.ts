/** Draws and decodes beside the thread that composes. */
import { parentPort, workerData } from 'node:worker_threads';
import { giveWay } from '../priority';
import { carryOut, type Question } from './tasks';

if (workerData.givesWay) giveWay();
parentPort?.on('message', async (question: Question) => {
  const answer = await carryOut(question);
  const pixels = answer.picture?.pixels.buffer;
  parentPort?.postMessage(answer, pixels ? [pixels as ArrayBuffer] : []);
});
