import { readdir, readFile, rm, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { ReportContext } from 'shell/client/error-reports';
import { sendRequest } from 'util/send-request';

/** What is known of the run in which a dump was written. */
export interface RunRecord extends ReportContext {
  release: string;
}

/** A browser that crashes again and again must fill neither the disk nor the line. */
const keptDumps = 5;

/** Removes all but the newest of the dumps from before that time, and gives those. */
export async function collectDumps(folder: string, before: number): Promise<string[]> {
  const names = await readdir(folder, { recursive: true }).catch(() => []);
  const dumps = await Promise.all(
    names
      .filter(name => name.endsWith('.dmp'))
      .map(async name => {
        const path = join(folder, name);
        // The browser's own handler moves them about.
        const status = await stat(path).catch(() => null);
        return { path, time: status?.mtimeMs ?? before };
      }),
  );
  const paths = dumps
    .filter(({ time }) => time < before)
    .sort((one, other) => other.time - one.time)
    .map(({ path }) => path);
  await Promise.all(paths.slice(keptDumps).map(removeDump));
  return paths.slice(0, keptDumps);
}

async function removeDump(path: string) {
  for (const file of [path, path.replace(/dmp$/, 'meta')]) await rm(file, { force: true });
}

/** It stays for the next start unless the server has taken it. */
export async function postDump(address: string, path: string, run: RunRecord) {
  const fields = {
    prod: 'quillmarch-obs',
    _companyName: 'quillmarch',
    processType: 'main',
    'sentry[release]': run.release,
    'sentry[user][ip_address]': '{{auto}}',
    'sentry[user][username]': run.username,
    platform: run.platform,
  };
  const body = new FormData();
  for (const [name, value] of Object.entries(fields)) if (value) body.set(name, value);
  body.set('upload_file_minidump', new Blob([await readFile(path)]), basename(path));
  const response = await sendRequest(address, { method: 'POST', body });
  await response.body?.cancel();
  if (!response.ok) throw response;
  await removeDump(path);
}
