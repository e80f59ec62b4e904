import { existsSync, renameSync } from 'node:fs';
import { suggestName } from './suggest-name';

/** Keeps a file that can't be read beside its place, where the next write would replace it. */
export function setAside(path: string, error: unknown, report: (message: string) => void) {
  renameSync(path, suggestName(`${path}.damaged`, existsSync));
  report(`${path} is damaged and was set aside. ${error}`);
}
