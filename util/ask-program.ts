import { execFile } from 'node:child_process';
import { startPatience } from './patience';

interface Question {
  /** Then its answer is `LateAnswer`. */
  patienceMs: number;
  env?: NodeJS.ProcessEnv;
  /** What the program reads from its standard input. */
  input?: string;
  /** More is a failure. */
  mostBytes?: number;
}

/** Says nothing about what was asked: on a system that is less busy it may work. */
export class LateAnswer extends Error {
  /** A driver or a share that is away can keep a program that was killed for ever. */
  constructor(readonly ended: Promise<void> = Promise.resolve()) {
    super('It took too long to answer');
  }
}

/** Of a program that failed. */
export class ProgramError extends Error {
  constructor(
    message: string,
    readonly stderr: string,
  ) {
    super(message);
  }
}

/** What a short command prints. */
export function askProgram(program: string, args: string[], question: Question): Promise<Buffer> {
  const { patienceMs, env, input, mostBytes = 8 * 1024 * 1024 } = question;
  return new Promise((resolve, reject) => {
    let setEnded = () => {};
    const ended = new Promise<void>(done => {
      setEnded = done;
    });
    const options = { encoding: 'buffer', maxBuffer: mostBytes, env } as const;
    const child = execFile(program, args, options, (error, stdout, stderr) => {
      patience.end();
      setEnded();
      if (error) reject(new ProgramError(error.message, stderr.toString()));
      else resolve(stdout);
    });
    const patience = startPatience(patienceMs, () => {
      // Some take a polite end for success.
      child.kill('SIGKILL');
      reject(new LateAnswer(ended));
    });
    // It may end before it has read all.
    child.stdin?.on('error', () => {}).end(input);
  });
}
