import { mkdir, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';

const applicationId = 'quillmarch.tarvo';

/** As a word of a command in such a file. */
const quote = (word: string) => `"${word.replace(/["`$\\]/g, '\\\\$&').replaceAll('%', '%%')}"`;

/**
 * By this file desktops know the studio, and show its name when they ask the user. Menus leave it out.
 * Gives the name by which the studio introduces itself.
 */
export async function installDesktopEntry(): Promise<string> {
  const data = process.env.XDG_DATA_HOME || join(homedir(), '.local/share');
  const folder = join(data, 'applications');
  const lines = [
    '[Desktop Entry]',
    'Type=Application',
    'Name=Quillmarch Rirevur',
    `Exec=${process.argv.slice(0, 2).map(quote).join(' ')}`,
    'NoDisplay=true',
  ];
  await mkdir(folder, { recursive: true });
  await writeFile(join(folder, `${applicationId}.desktop`), `${lines.join('\n')}\n`);
  return applicationId;
}
