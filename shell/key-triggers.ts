import { reply, XServer } from 'util/desktop/x-server';
import x11 from 'x11';
import { keyNames } from './client/keys';

const firstCode = 8;
const codeCount = 248;
const modifierTexts: Record<string, string> = {
  alt: 'ALT',
  ctrl: 'CTRL',
  shift: 'SHIFT',
  meta: 'LOGO',
};

const symbolNames = new Map<number, string>();
for (const [name, { code }] of Object.entries(x11.keySyms)) {
  if (!symbolNames.has(code)) symbolNames.set(code, name.replace('XK_', ''));
}

/**
 * Desktops know a key by what it types, such as "CTRL+a", and the studio by its place. Of mouse buttons
 * and keys without a name they get none, and the user chooses one there.
 */
export async function readTriggers(display: string | undefined, log: (message: string) => void) {
  const symbols = display ? await readSymbols(display, log) : new Map<string, string>();
  return (combination: string): string | undefined => {
    const [key, ...modifiers] = combination.split('+');
    const symbol = symbols.get(key);
    return symbol && [...modifiers.map(name => modifierTexts[name]), symbol].join('+');
  };
}

async function readSymbols(display: string, log: (message: string) => void) {
  const { client } = await XServer.connect(display, log);
  const rows = await reply<number[][]>(done =>
    client.GetKeyboardMapping(firstCode, codeCount, done),
  ).finally(() => client.close());
  const symbols = new Map<string, string>();
  for (const [code, key] of keyNames) {
    const [plain, shifted] = rows[code - firstCode];
    // With Num Lock the numpad types its digits.
    const symbol = symbolNames.get((key.startsWith('Numpad') && shifted) || plain);
    if (symbol) symbols.set(key, symbol);
  }
  return symbols;
}
