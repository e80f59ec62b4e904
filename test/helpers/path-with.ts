import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';

/**
 * Gives a PATH on which a shell script comes before the command. The script goes on with the real
 * command unless it ends itself, and knows it as `$real`.
 */
export function pathWith(folder: string, command: string, script: string) {
  const real = execFileSync('sh', ['-c', `command -v ${command}`], { encoding: 'utf8' }).trim();
  const text = `#!/bin/sh\nreal='${real}'\n${script}\nexec "$real" "$@"\n`;
  writeFileSync(join(folder, command), text, { mode: 0o755 });
  return `${folder}:${process.env.PATH}`;
}
