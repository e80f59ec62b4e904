import { execFile } from 'node:child_process';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { productName } from './build-info';

const fileName = 'tarvo.desktop';

/** Has the desktop open links of our scheme with this program. */
export function registerLinkHandler(command: string[], report: (message: string) => void) {
  const folder = join(process.env.XDG_DATA_HOME || join(homedir(), '.local/share'), 'applications');
  const entry = `[Desktop Entry]
Type=Application
Name=${productName}
Exec=${command.map(quote).join(' ')} %u
MimeType=x-scheme-handler/tarvo;
NoDisplay=true
`;
  try {
    if (readIfThere(join(folder, fileName)) === entry) return;
    mkdirSync(folder, { recursive: true });
    writeFileSync(join(folder, fileName), entry);
  } catch (error) {
    report(`Links can't be opened with the studio: ${error}`);
    return;
  }
  execFile('xdg-mime', ['default', fileName, 'x-scheme-handler/tarvo'], error => {
    if (error) report(`The desktop does not open links with the studio: ${error.message}`);
  });
}

function readIfThere(file: string) {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return null;
  }
}

/** As such files write an argument; a percent sign begins a field. */
const quote = (argument: string) =>
  `"${argument
    .replace(/["`$\\]/g, '\\$&')
    .replaceAll('\\', '\\\\')
    .replaceAll('%', '%%')}"`;
