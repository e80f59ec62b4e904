/*
 * Starts the services in a worker, then reports `ready`. Each `run` message makes moves in whole
 * batches of 500, with a turn of the event loop after each batch.
 */
import { getServiceInstance } from 'services/core';
import { startServices } from 'services/start';
import { attachShell } from 'shell/client/ipc';
import { connectWorker } from 'shell/client/worker';
import type { MovesService } from './registry';

const stepSize = 500;

const { ipc, record } = await connectWorker();
attachShell(ipc, record);
await startServices();
const moves = getServiceInstance<MovesService>('MovesService');

ipc.on('run', async (count: number) => {
  for (let done = 0; done < count; ) {
    for (const end = done + stepSize; done < end; done++) {
      // Ids repeat after 1,000 moves, so later ones replace records.
      moves.MOVE(`item-${done % 1000}`, { x: done, y: done / 2 });
    }
    await new Promise(resolve => setImmediate(resolve));
  }
});
ipc.send('ready');
