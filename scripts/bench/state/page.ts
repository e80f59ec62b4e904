/*
 * Starts the services in a page and, through a store watcher, sends the shell the count of moves
 * under `applied` when it changes.
 */
import { getServiceInstance, getStore } from 'services/core';
import { startServices } from 'services/start';
import { attachShell } from 'shell/client/ipc';
import { connectPage } from 'shell/client/page';
import type { MovesService } from './registry';

const { ipc, record } = connectPage();
attachShell(ipc, record);
await startServices();
const moves = getServiceInstance<MovesService>('MovesService');
getStore().watch(
  () => moves.state.count,
  count => ipc.send('applied', count),
);
