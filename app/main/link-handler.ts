import { execFile } from 'node:child_process';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { quoteForShell } from 'util/quote-for-shell.mjs';
import { productName } from './build-info';

const entryName = 'tarvo.desktop';

interface LinkHandler {
  command: string[];
  environment: Record<string, string | undefined>;
  /** Of the user's data. */
  folder: string;
}

/** Has the desktop open links of our scheme with this program, as it was started now. */
export function registerLinkHandler(
  { command, environment, folder }: LinkHandler,
  report: (message: string) => void,
) {
  const applications = join(
    process.env.XDG_DATA_HOME || join(homedir(), '.local/share'),
    'applications',
  );
  const variables = Object.entries(environment)
    .filter(([, value]) => value)
    .map(([name, value]) => `export ${name}=${quoteForShell(value!)}\n`);
  // An entry can't hold the variables itself: where no desktop runs, nobody reads its quotes.
  const starter = join(folder, 'open-link.sh');
  const script = `${variables.join('')}exec ${command.map(quoteForShell).join(' ')} "$@"\n`;
  const entry = `[Desktop Entry]
Type=Application
Name=${productName}
Exec=sh ${quoteForEntry(starter)} %u
MimeType=x-scheme-handler/tarvo;
NoDisplay=true
`;
  try {
    writeIfChanged(starter, script);
    if (!writeIfChanged(join(applications, entryName), entry)) return;
  } catch (error) {
    report(`Links can't be opened with the studio: ${error}`);
    return;
  }
  execFile('xdg-mime', ['default', entryName, 'x-scheme-handler/tarvo'], error => {
    if (error) report(`The desktop does not open links with the studio: ${error.message}`);
  });
}

function writeIfChanged(file: string, text: string): boolean {
  if (readIfThere(file) === text) return false;
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, text);
  return true;
}

function readIfThere(file: string) {
  try {
    return readFileSync(file, 'utf8');
  } catch {
    return null;
  }
}

/** A percent sign begins a field there. */
const quoteForEntry = (argument: string) =>
  /^[\w./:@+,=-]+$/.test(argument)
    ? argument
    : `"${argument
        .replace(/["`$\\]/g, '\\$&')
        .replaceAll('\\', '\\\\')
        .replaceAll('%', '%%')}"`;
