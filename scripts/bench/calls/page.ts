import { connectPage } from 'shell/client/page';

/** The page's clock is too coarse for a single call. */
const callsInRow = 20;
const rows = 100;

let last = 0;

/** Microseconds of a call: the median of the rows. */
async function median(call: (request: object) => unknown) {
  const times: number[] = [];
  for (let row = 0; row < rows; row++) {
    const start = performance.now();
    for (let index = 0; index < callsInRow; index++) {
      const request = nextRequest();
      const response = await call(request);
      if ((response as { id: string }).id !== request.id) throw new Error('A wrong answer came');
    }
    times.push(((performance.now() - start) * 1000) / callsInRow);
  }
  return times.sort((a, b) => a - b)[rows / 2];
}

function nextRequest() {
  last++;
  return { jsonrpc: '2.0', id: String(last), method: 'getItem', params: ['scene', last] };
}

const { key } = JSON.parse(document.getElementById('page-start')!.textContent!);
const { ipc } = connectPage();
await ipc.invoke('request', nextRequest());

const blocking: number[] = [];
const asynchronous: number[] = [];
for (let round = 0; round < 4; round++) {
  blocking.push(await median(request => ipc.sendSync('request', request)));
  asynchronous.push(await median(request => ipc.invoke('request', request)));
}

/** The page's own socket, without a thread between: it takes the place of the other. */
const socket = new WebSocket(`ws://${location.host}/${key}`);
await new Promise(resolve => {
  socket.onopen = resolve;
});
const plain: number[] = [];
for (let round = 0; round < 4; round++) {
  plain.push(
    await median(request => {
      socket.send(JSON.stringify({ id: last, channel: 'request', args: [request] }));
      return new Promise(resolve => {
        socket.onmessage = ({ data }) => resolve(JSON.parse(data).value);
      });
    }),
  );
}
socket.send(JSON.stringify({ channel: 'result', args: [{ blocking, asynchronous, plain }] }));
