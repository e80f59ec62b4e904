import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { connect, type Socket } from 'node:net';
import { startDisplay } from 'test/helpers/display';
import { findFreePort } from 'test/helpers/free-port';
import { Preview } from 'test/helpers/preview';
import { RunningStudio } from 'test/helpers/studio';
import { sleep } from 'util/time';
import { median } from './studio/median';

const request = {
  jsonrpc: '2.0',
  id: 1,
  method: 'activeScene',
  params: { resource: 'ScenesService' },
};
const line = `${JSON.stringify(request)}\n`;

const echoServer = `
  const server = require('node:net').createServer({ noDelay: true }, socket =>
    socket.on('data', chunk => socket.write(chunk)),
  );
  server.listen(0, '127.0.0.1', () => console.log(String(server.address().port)));`;

/** Microseconds from each request to its answer, which has to hold that text. */
async function measure(socket: Socket, expected: string, count: number): Promise<number[]> {
  const times: number[] = [];
  while (times.length < count) {
    const start = performance.now();
    socket.write(line);
    const answer = await new Promise<Buffer>(resolve => socket.once('data', resolve));
    times.push((performance.now() - start) * 1000);
    if (!answer.includes(expected)) throw new Error(`The answer is ${answer}`);
  }
  return times;
}

/** A request for the active scene over TCP, over the same line echoed by a bare server. */
async function run() {
  const [display, apiPort] = await Promise.all([startDisplay(), findFreePort()]);
  const studio = new RunningStudio({ environment: display.environment, apiPort });
  const echo = spawn(process.execPath, ['-e', echoServer]);
  const sockets: Socket[] = [];
  try {
    const [echoPort] = await once(echo.stdout, 'data');
    await Preview.find(studio);
    await sleep(3000);
    for (const port of [apiPort, Number(String(echoPort))]) {
      sockets.push(connect({ port, host: '127.0.0.1', noDelay: true }));
    }
    const [own, bare]: number[][] = [[], []];
    // By turns, so that both meet the same machine.
    for (let round = 0; round < 40; round++) {
      own.push(...(await measure(sockets[0], '"name":"Scene"', 500)));
      bare.push(...(await measure(sockets[1], line, 500)));
    }
    return {
      figure: median(own) / median(bare),
      notes: [`the studio ${median(own).toFixed(1)} µs`, `the echo ${median(bare).toFixed(1)} µs`],
    };
  } finally {
    for (const socket of sockets) socket.destroy();
    echo.kill();
    await studio.closeAndRemoveData();
    await display.stop();
  }
}

export default { name: 'api', goal: 1.5, unit: 'times', run };
