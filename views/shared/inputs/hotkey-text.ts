import type { KeyBinding } from 'services/hotkeys/records';
import { modifierNames } from 'shell/client/keys';

/** By `button` of a mouse event. The left and the right one are no hotkeys. */
export const mouseButtons: Record<number, string | undefined> = {
  1: 'MiddleMouseButton',
  3: 'X1MouseButton',
  4: 'X2MouseButton',
};

const texts: Record<string, string | undefined> = {
  LaunchApp2: 'Calculator',
  MiddleMouseButton: 'Mouse 3',
  X1MouseButton: 'Mouse 4',
  X2MouseButton: 'Mouse 5',
};

/** Such as "Ctrl+Shift+A". */
export function getCombinationText({ key, modifiers }: KeyBinding, isMac: boolean) {
  const modifierTexts = {
    alt: isMac ? 'Opt' : 'Alt',
    ctrl: 'Ctrl',
    shift: 'Shift',
    meta: isMac ? 'Cmd' : 'Win',
  };
  const held = modifierNames.filter(name => modifiers[name]).map(name => modifierTexts[name]);
  return [...held, texts[key] ?? key.replace(/^(Digit(?=\d$)|Key(?=[A-Z]$))/, '')].join('+');
}
