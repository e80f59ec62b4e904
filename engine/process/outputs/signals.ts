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
  hardwareEncoder: -65,
  other: -4,
} as const;

export interface Failure {
  code: number;
  error: string;
}

export type Signal = (
  signal: OutputSignalName,
  details?: Partial<Failure> & { file?: string; durationMs?: number },
) => void;

export const signalsOf =
  (tell: Tell, output: Pick<OutputSignalInfo, 'type' | 'service'>): Signal =>
  (signal, { file, ...details } = {}) =>
    tell({
      report: 'output',
      info: { ...output, signal, code: code.success, error: '', ...details },
      ...(file ? { file } : {}),
    });

export const unwritable = (folder: string): Failure => ({
  code: code.badPath,
  error: `Unable to write to ${folder}. Make sure you're using a recording path which your user account is allowed to write to`,
});

export const diskFull: Failure = { code: code.diskFull, error: 'The disk is full' };

export const diskSilent: Failure = { code: code.other, error: 'The disk no longer answers' };

/** What a command that failed has to say; one that was killed says nothing. */
export const reasonOfEnd = (errors: string, exitCode: number | null, signal: string | null) =>
  errors.trim() || (signal ? `it was ended by ${signal}` : `it ended with the code ${exitCode}`);
