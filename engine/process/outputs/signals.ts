import type { Tell } from 'engine/process/parts';
import type { OutputSignalInfo, OutputSignalName } from 'engine/protocol';

/** Result codes of an output; the studio has a text for each but the last. */
export const code = {
  success: 0,
  badPath: -1,
  connectFailed: -2,
  refused: -3,
  disconnected: -5,
  unsupported: -6,
  diskFull: -7,
  other: -4,
} as const;

export interface Failure {
  code: number;
  error: string;
}

export type Signal = (
  signal: OutputSignalName,
  details?: Partial<Failure> & { file?: string },
) => void;

export const signalsOf =
  (tell: Tell, output: Pick<OutputSignalInfo, 'type' | 'service'>): Signal =>
  (signal, { file, ...failure } = {}) =>
    tell({
      report: 'output',
      info: { ...output, signal, code: code.success, error: '', ...failure },
      ...(file ? { file } : {}),
    });

export const unwritable = (folder: string): Failure => ({
  code: code.badPath,
  error: `Unable to write to ${folder}. Make sure you're using a recording path which your user account is allowed to write to`,
});
