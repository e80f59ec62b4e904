import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createShell } from 'shell/index';
import { buildPages, buildProgram } from 'shell/page.fixture/build';
import { WorkerProcess } from 'shell/worker-process';

interface Medians {
  blocking: number[];
  asynchronous: number[];
  plain: number[];
}

const best = (times: number[]) => Math.min(...times);
const microseconds = (time: number) => `${Math.round(time)} µs`;

/** A blocking call from a window through the main process and the worker, and back. */
async function run() {
  const folder = await mkdtemp(join(tmpdir(), 'calls-'));
  const sources = join(import.meta.dirname, 'calls');
  const [pagesFolder, worker] = await Promise.all([
    buildPages(sources, join(folder, 'pages')),
    buildProgram(join(sources, 'worker.ts'), join(folder, 'worker')),
  ]);
  const pending = new Map<string, (response: unknown) => void>();
  const log = (level: string, message: string) => console.error(level, message);

  const services = new WorkerProcess({
    module: worker,
    startRecord: {},
    log,
    handle: (_, [response]) => {
      const { id } = response as { id: string };
      pending.get(id)?.(response);
      pending.delete(id);
    },
  });
  let finish: (medians: Medians) => void;
  const finished = new Promise<Medians>(resolve => {
    finish = resolve;
  });
  const shell = await createShell({
    pagesFolder,
    profileFolder: join(folder, 'profile'),
    startRecord: () => ({}),
    log,
    handle: (_, channel, [content]) => {
      if (channel === 'result') return finish(content as Medians);
      return new Promise(resolve => {
        pending.set((content as { id: string }).id, resolve);
        services.send('request', content);
      });
    },
  });
  try {
    await shell.openWindow({ url: '/?windowId=main', show: true });
    const { blocking, asynchronous, plain } = await finished;
    return {
      figure: best(blocking) / best(plain),
      notes: [
        `blocking call ${microseconds(best(blocking))}`,
        `asynchronous message on a socket of the page's own ${microseconds(best(plain))}`,
        `asynchronous call as windows make it ${microseconds(best(asynchronous))}`,
      ],
    };
  } finally {
    await shell.quit();
    services.destroy();
    await rm(folder, { recursive: true });
  }
}

export default { name: 'calls', goal: 1.5, unit: 'times', run };
