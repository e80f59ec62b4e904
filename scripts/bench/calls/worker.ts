import { connectWorker } from 'shell/client/worker';

const { ipc } = await connectWorker();
ipc.on('request', (request: { id: string; params: unknown[] }) => {
  const result = { _type: 'HELPER', resourceId: 'SceneItem["a","b","c"]', value: request.params };
  ipc.send('response', { jsonrpc: '2.0', id: request.id, result });
});
