import { mkdir, open, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { getStartRecord } from 'shell/client/ipc';
import { askProgram } from 'util/ask-program';

export interface SealingKey {
  /** Each key has a place of its own: a locked ring looks empty, and a new key must not replace one. */
  id: string;
  bytes: Buffer;
}

/** A locked ring asks its user for the password. */
const longestQuestion = 30_000;

const keyFolder = () => join(getStartRecord().paths.userData, 'keys');
const attributesOf = (id: string) => ['application', 'tarvo', 'key', id];

/** Nothing when the program is missing, finds no ring, or finds nothing in it. */
const askRing = (args: string[], input?: string): Promise<string | undefined> =>
  askProgram('secret-tool', args, { patienceMs: longestQuestion, input }).then(
    String,
    () => undefined,
  );

export async function findKey(id: string): Promise<SealingKey | undefined> {
  const text = await readFile(join(keyFolder(), id), 'utf8').catch(() =>
    askRing(['lookup', ...attributesOf(id)]),
  );
  return text ? { id, bytes: Buffer.from(text, 'base64') } : undefined;
}

/** In the desktop's key ring; where none takes it, in a file for this user alone. */
export async function keepKey({ id, bytes }: SealingKey) {
  const text = bytes.toString('base64');
  const answer = await askRing(['store', '--label=Quillmarch Rirevur', ...attributesOf(id)], text);
  if (answer !== undefined) return;
  console.log('No key ring has taken the key of the secrets: it is kept in a file');
  await mkdir(keyFolder(), { recursive: true, mode: 0o700 });
  const file = await open(join(keyFolder(), id), 'wx', 0o600);
  try {
    await file.writeFile(text);
    await file.sync();
  } finally {
    await file.close();
  }
}
