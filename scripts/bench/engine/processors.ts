import { readdirSync, readFileSync } from 'node:fs';
import { sleep } from 'util/time';

const ticksASecond = 100;

/** `main` is the process that was asked about; all others descend from it. */
export type Work = 'main' | 'x264' | 'decoders' | 'browser';
export type Cores = Partial<Record<Work, number>>;

/** How many cores a process and all that it has started keep busy in the next seconds. */
export async function measureCores(id: number, seconds: number): Promise<Cores> {
  const before = new Map(withDescendants(id).map(each => [each, processorTime(each)]));
  await sleep(seconds * 1000);
  const cores: Cores = {};
  for (const each of withDescendants(id)) {
    const work = each === id ? 'main' : workOf(read(`/proc/${each}/cmdline`));
    const spent = processorTime(each) - (before.get(each) ?? 0);
    cores[work] = (cores[work] ?? 0) + Math.max(0, spent) / seconds;
  }
  return cores;
}

export const allCores = (cores: Cores) => Object.values(cores).reduce((sum, each) => sum + each, 0);

export const describeCores = (cores: Cores) =>
  Object.entries(cores)
    .map(([work, value]) => `${work === 'main' ? 'engine' : work} ${value.toFixed(2)}`)
    .join(', ');

function workOf(command: string): Work {
  if (command.includes('libx264')) return 'x264';
  return command.includes('chrom') ? 'browser' : 'decoders';
}

function withDescendants(id: number): number[] {
  // Each thread has children of its own.
  const children = threadsOf(id).flatMap(thread =>
    read(`/proc/${id}/task/${thread}/children`).split(' ').filter(Boolean),
  );
  return [id, ...children.map(Number).flatMap(withDescendants)];
}

/** In seconds. */
function processorTime(id: number): number {
  const fields = read(`/proc/${id}/stat`).split(') ').at(-1)!.split(' ');
  return (Number(fields[11]) + Number(fields[12])) / ticksASecond || 0;
}

/** Threads and processes end at any moment. */
function unlessGone<Value>(get: () => Value, gone: Value): Value {
  try {
    return get();
  } catch {
    return gone;
  }
}

const read = (file: string) => unlessGone(() => readFileSync(file, 'utf8'), '');
const threadsOf = (id: number) => unlessGone(() => readdirSync(`/proc/${id}/task`), []);
