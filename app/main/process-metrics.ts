import { setImmediate as nextTurn } from 'node:timers/promises';
import { childProcesses, commandOf, LoadMeter, type ProcessLoad } from 'util/process-load';

const isEngine = (pid: number) => commandOf(pid).some(word => word.endsWith('/engine/main.js'));

/**
 * The load of the studio's processes that the engine's own figure lacks: all but the engine and the
 * commands that it runs itself.
 */
export class ProcessMetrics {
  private readonly meter = new LoadMeter();

  async take(): Promise<ProcessLoad[]> {
    return this.meter.take(await listFrom(process.pid));
  }
}

async function listFrom(pid: number): Promise<number[]> {
  // The calls of all windows pass through this process: they get their turn in between.
  await nextTurn();
  const children = childProcesses(pid);
  const isCounted = isEngine(pid);
  const found = isCounted ? [] : [pid];
  for (const next of isCounted ? children.flatMap(childProcesses) : children) {
    found.push(...(await listFrom(next)));
  }
  return found;
}
