import { constants, readdirSync, statSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { describeLostRights, isForbidden } from '../util/lost-rights.mjs';

const root = resolve(fileURLToPath(new URL('..', import.meta.url)));
const isLocked = isForbidden(constants.R_OK | constants.W_OK);

/** A folder comes ahead of what is in it, which can be unreadable. */
function* listTree(path) {
  yield path;
  if (!statSync(path, { throwIfNoEntry: false })?.isDirectory()) return;
  for (const entry of readdirSync(path, { withFileTypes: true })) {
    if (!entry.isSymbolicLink()) yield* listTree(join(path, entry.name));
  }
}

/** What a start by root has left in this folder of the studio, no other user can write anew. */
export function requireRights(folder) {
  for (const path of listTree(join(root, folder))) {
    if (!isLocked(path)) continue;
    console.error(describeLostRights(path, root));
    process.exit(1);
  }
}
