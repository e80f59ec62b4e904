/** Decodes picture files beside the thread that composes: a large one takes several frames' time. */
import { parentPort } from 'node:worker_threads';
import { decodePicture } from './decode-picture';

parentPort?.on('message', async ({ id, file }: { id: number; file: string }) => {
  try {
    const picture = await decodePicture(file);
    parentPort?.postMessage({ id, picture }, [picture.pixels.buffer as ArrayBuffer]);
  } catch (error) {
    parentPort?.postMessage({ id, error: (error as Error).message });
  }
});
