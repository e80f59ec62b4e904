import { fork } from 'node:child_process';
import { LateAnswer } from 'util/ask-program';
import type { DecodedPicture } from './decode-picture';
import type { Answer, Question } from './tasks';

type Failure = Pick<Answer, 'error' | 'isLate'>;
type Heading = Omit<DecodedPicture, 'pixels'> | (Failure & { error: string });

export const errorOf = ({ error, isLate }: Failure) =>
  isLate ? new LateAnswer() : new Error(error);

/** Has a picture drawn by a process of its own. Only when that ends is all given back that it took. */
export function askProcess(file: URL, question: Question): Promise<DecodedPicture> {
  const child = fork(file, { stdio: ['ignore', 'pipe', 'ignore', 'ipc'] });
  child.send(question);
  return new Promise((resolve, reject) => {
    child.on('error', reject);
    child.on('close', () => reject(new Error('It ended the process that draws')));
    child.once('message', (heading: Heading) => {
      if ('error' in heading) return reject(errorOf(heading));
      const pixels = new Uint8Array(heading.width * heading.height * 4);
      let length = 0;
      child.stdout!.on('data', (chunk: Buffer) => {
        pixels.set(chunk, length);
        length += chunk.length;
        if (length === pixels.length) resolve({ ...heading, pixels });
      });
    });
  });
}
