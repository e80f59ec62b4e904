/** The file's name up to its first full stop: recordings are named after their start. */
export function extractDateTimeFromPath(filePath: string): string | undefined {
  if (typeof filePath !== 'string') return undefined;
  return filePath.split(/[/\\]/).at(-1)?.split('.')[0];
}
