import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

export const projectFolder = fileURLToPath(new URL('../..', import.meta.url));

/** What the pattern's first group matches in the code of views and services, each with its file. */
export function findInCode(pattern: RegExp): { found: string; file: string }[] {
  return ['services', 'views']
    .flatMap(room =>
      readdirSync(join(projectFolder, room), { recursive: true, encoding: 'utf8' }).map(file =>
        join(room, file),
      ),
    )
    .filter(file => /(?<!\.test|\.fixture)\.tsx?$/.test(file))
    .flatMap(file =>
      [...readFileSync(join(projectFolder, file), 'utf8').matchAll(pattern)].map(([, found]) => ({
        found,
        file,
      })),
    );
}
