import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isDeepEqual } from './deep-equal';
import { mergeDeep } from './records';

/** Before the browser opens that profile. What else it has stored there stays. */
export async function setPreferences(profile: string, preferences: object) {
  const file = join(profile, 'Preferences');
  const stored = await readFile(file, 'utf8')
    .then(JSON.parse)
    .catch(() => ({}));
  const wanted = mergeDeep(stored, preferences);
  if (isDeepEqual(stored, wanted)) return;
  await mkdir(profile, { recursive: true });
  await writeFile(file, JSON.stringify(wanted));
}
