import { mkdir } from 'node:fs/promises';
import { dirname } from 'node:path';

/** Makes it with its parents. Node's own way never ends where a parent takes no folders, as in automatic mounts. */
export async function ensureFolder(folder: string) {
  const parent = dirname(folder);
  for (const isParentMade of [false, true]) {
    try {
      await mkdir(folder);
      return;
    } catch (error) {
      const { code } = error as NodeJS.ErrnoException;
      if (code === 'EEXIST') return;
      if (code !== 'ENOENT' || isParentMade || parent === folder) throw error;
      await ensureFolder(parent);
    }
  }
}
