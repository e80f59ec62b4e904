import { isRecord } from 'util/records';

export function toPluginArgument(argument: unknown): string {
  if (argument === undefined || argument === null) return '';
  if (typeof argument === 'string') return argument;
  if (typeof argument === 'object') return JSON.stringify(argument);
  throw new Error(`Unsupported arg type for OBS call ${argument}`);
}

/** Members of a result may be JSON once more. */
export function parsePluginOutput(output: string): unknown {
  if (!output) return '';
  const result: unknown = JSON.parse(output);
  if (!isRecord(result)) return result;
  return Object.fromEntries(Object.entries(result).map(([name, part]) => [name, parsed(part)]));
}

function parsed(part: unknown): unknown {
  try {
    return typeof part === 'string' ? JSON.parse(part) : part;
  } catch {
    return part;
  }
}
