import { connectPage } from 'shell/client/page';

const calls = 2000;
const warmUp = 300;

let last = 0;
const nextRequest = () => ({
  jsonrpc: '2.0',
  id: String(++last),
  method: 'getItem',
  params: ['scene', last],
});

/** Microseconds of the one in the middle. */
async function median(call: (request: object) => unknown) {
  const times: number[] = [];
  for (let index = -warmUp; index < calls; index++) {
    const request = nextRequest();
    const start = performance.now();
    const response = await call(request);
    const time = (performance.now() - start) * 1000;
    if ((response as { id: string }).id !== request.id) throw new Error('A wrong answer came');
    if (index >= 0) times.push(time);
  }
  return times.sort((a, b) => a - b)[calls / 2];
}

const { key } = JSON.parse(document.getElementById('page-start')!.textContent!);
const { ipc } = connectPage();
await ipc.invoke('request', nextRequest());

const blocking: number[] = [];
const asynchronous: number[] = [];
for (let round = 0; round < 3; round++) {
  blocking.push(await median(request => ipc.sendSync('request', request)));
  asynchronous.push(await median(request => ipc.invoke('request', request)));
}

/** The page's own socket, without a thread between: it takes the place of the other. */
const socket = new WebSocket(`ws://${location.host}/${key}`);
await new Promise(resolve => {
  socket.onopen = resolve;
});
const plain: number[] = [];
for (let round = 0; round < 3; round++) {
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
