/** Decodes pictures beside the thread that composes: a large one takes several frames' time. */
import { parentPort } from 'node:worker_threads';
import { decodeFrame } from '../pages/decode-frame';
import { decodePicture } from './decode-picture';
import type { PictureQuestion } from './picture-reader';

parentPort?.on('message', async ({ id, source }: PictureQuestion) => {
  try {
    const isFile = typeof source === 'string';
    const picture = isFile ? await decodePicture(source) : await decodeFrame(source);
    parentPort?.postMessage({ id, picture }, [picture.pixels.buffer as ArrayBuffer]);
  } catch (error) {
    parentPort?.postMessage({ id, error: (error as Error).message });
  }
});
