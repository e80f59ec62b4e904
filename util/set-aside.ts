import { renameSync } from 'node:fs';

/** Keeps a file that can't be read beside its place, where the next write would replace it. */
export function setAside(path: string, error: unknown, report: (message: string) => void) {
  renameSync(path, `${path}.damaged`);
  report(`${path} is damaged and was set aside; the defaults are used. ${error}`);
}
