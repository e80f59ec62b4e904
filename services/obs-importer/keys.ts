import type { KeyBinding } from 'services/hotkeys/records';
import { knownKeys } from 'shell/client/keys';

/** A key as the file names it, such as "OBS_KEY_V". */
export interface KeyEntry {
  key?: string;
  alt?: boolean;
  control?: boolean;
  shift?: boolean;
  command?: boolean;
}

/** Ours, by the rest of their name. All others are called the same, but for the beginning. */
const namedOtherwise: Record<string, string> = {
  APOSTROPHE: 'Quote',
  ENTER: 'NumpadEnter',
  MOUSE3: 'MiddleMouseButton',
  MOUSE4: 'X1MouseButton',
  MOUSE5: 'X2MouseButton',
  NUMASTERISK: 'NumpadMultiply',
  NUMMINUS: 'NumpadSubtract',
  NUMPERIOD: 'NumpadDecimal',
  NUMPLUS: 'NumpadAdd',
  NUMSLASH: 'NumpadDivide',
  QUOTELEFT: 'Backquote',
  RETURN: 'Enter',
};

const ownNames = new Map(
  [...knownKeys].map(name => [
    name.replace(/^(Key|Digit|Arrow)(?=.)|(?<=^Num)pad(?=\d)/, '').toUpperCase(),
    name,
  ]),
);

/** Undefined for a key that we can't hear. */
export function readBinding({ key, ...held }: KeyEntry): KeyBinding | undefined {
  const name = String(key).replace(/^OBS_KEY_/, '');
  const ours = namedOtherwise[name] ?? ownNames.get(name);
  if (!ours) return undefined;
  const { alt = false, control: ctrl = false, shift = false, command: meta = false } = held;
  return { key: ours, modifiers: { alt, ctrl, shift, meta } };
}
