import { existsSync } from 'node:fs';

/** The file's name up to its first full stop: recordings are named after their start. */
export function extractDateTimeFromPath(filePath: string): string | undefined {
  if (typeof filePath !== 'string') return undefined;
  return filePath.split(/[/\\]/).at(-1)?.split('.')[0];
}

/** Also true for a folder. Worker only. */
export const fileExists = (file: string) => existsSync(file);
