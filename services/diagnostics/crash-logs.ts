import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { formatDate } from './section';

const listedCrashes = 5;

interface Crash {
  time: number;
  module?: string;
  path?: string;
}

/** Newest first. What a log says of a module belongs to the death that follows it. */
function parseCrashes(log: string): Crash[] {
  const crashes: Crash[] = [];
  for (const line of log.split('\n').reverse()) {
    if (line.includes('process died')) {
      const [, , date, clock] = line.split(':');
      const digits = /^(\d{4})(\d\d)(\d\d) (\d\d)(\d\d)/.exec(`${date} ${clock}`);
      const [, year, month, day, hours, minutes] = (digits ?? []).map(Number);
      crashes.push({ time: new Date(year, month - 1, day, hours, minutes).getTime() });
    } else if (line.includes('crashed_module_info') && crashes.length > 0) {
      const [, info = ''] = line.split(': ');
      const crash = crashes[crashes.length - 1];
      crash.module = info.split(' ')[1]?.trim();
      // To the last parenthesis: folders have them in their names.
      crash.path = /\((.*)\)/.exec(info)?.[1];
    }
  }
  return crashes;
}

function readLog(file: string) {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return '';
  }
}

export function describeCrashes(userDataFolder: string) {
  return ['crash-handler.log', 'crash-handler.log.old']
    .flatMap(name => parseCrashes(readLog(join(userDataFolder, name))))
    .slice(0, listedCrashes)
    .map(({ time, module, path }) => ({
      Time: formatDate(time),
      Module: module ? `${module} (${path || 'unknown path'})` : '(no data)',
    }));
}
