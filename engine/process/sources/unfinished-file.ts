import { open } from 'node:fs/promises';
import { requireOrdinaryFile } from '../ordinary-file';

/** More than follows the end of most pictures. */
const tailBytes = 64 * 1024;
const [scanStart, jpegEnd] = [Buffer.from('ffda', 'hex'), Buffer.from('ffd9', 'hex')];

/** By the first bytes of a kind of picture: whether a file of that size ends as it should. */
const endings: [start: RegExp, isWhole: (head: Buffer, tail: Buffer, size: number) => boolean][] = [
  [/^89504e47/, (_, tail) => tail.includes('IEND')],
  [/^ffd8ff/, (_, tail) => tail.lastIndexOf(jpegEnd) > tail.lastIndexOf(scanStart)],
  [/^47494638/, (_, tail) => tail.at(-1) === 0x3b],
  [/^52494646/, (head, _, size) => head.readUInt32LE(4) + 8 <= size],
  [/^424d.{8}00000000/, (head, _, size) => head.readUInt32LE(2) <= size],
];

/**
 * Most programs write a file where it lies. It is empty then for a moment, and a picture of which half is there
 * would be drawn as a half.
 */
export async function isUnfinished(path: string): Promise<boolean> {
  const size = await requireOrdinaryFile(path);
  const [head, tail] = [Buffer.alloc(12), Buffer.alloc(Math.min(size, tailBytes))];
  const file = await open(path);
  try {
    await file.read(head, 0, head.length, 0);
    await file.read(tail, 0, tail.length, size - tail.length);
  } finally {
    await file.close();
  }
  const start = head.toString('hex');
  const ending = endings.find(([mark]) => mark.test(start));
  return size === 0 || (ending !== undefined && !ending[1](head, tail, size));
}
