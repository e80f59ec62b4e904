export interface KeyModifiers {
  alt: boolean;
  ctrl: boolean;
  shift: boolean;
  meta: boolean;
}

export const modifierNames = ['alt', 'ctrl', 'shift', 'meta'] as const;

/** The X server's key codes are places on the keyboard: the same under every layout. */
const rows: [firstCode: number, names: string][] = [
  [9, 'Escape Digit1 Digit2 Digit3 Digit4 Digit5 Digit6 Digit7 Digit8 Digit9 Digit0'],
  [20, 'Minus Equal Backspace Tab KeyQ KeyW KeyE KeyR KeyT KeyY KeyU KeyI KeyO KeyP'],
  [34, 'BracketLeft BracketRight Enter'],
  [38, 'KeyA KeyS KeyD KeyF KeyG KeyH KeyJ KeyK KeyL Semicolon Quote Backquote'],
  [51, 'Backslash KeyZ KeyX KeyC KeyV KeyB KeyN KeyM Comma Period Slash'],
  [63, 'NumpadMultiply'],
  [65, 'Space CapsLock F1 F2 F3 F4 F5 F6 F7 F8 F9 F10 NumLock ScrollLock'],
  [79, 'Numpad7 Numpad8 Numpad9 NumpadSubtract Numpad4 Numpad5 Numpad6 NumpadAdd'],
  [87, 'Numpad1 Numpad2 Numpad3 Numpad0 NumpadDecimal'],
  [94, 'IntlBackslash F11 F12 IntlRo'],
  [100, 'Convert KanaMode NonConvert'],
  [104, 'NumpadEnter'],
  [106, 'NumpadDivide PrintScreen'],
  [110, 'Home ArrowUp PageUp ArrowLeft ArrowRight End ArrowDown PageDown Insert Delete'],
  [121, 'AudioVolumeMute AudioVolumeDown AudioVolumeUp'],
  [125, 'NumpadEqual'],
  [127, 'Pause'],
  [129, 'NumpadComma Lang1 Lang2 IntlYen'],
  [135, 'ContextMenu BrowserStop Again'],
  [139, 'Undo Select Copy Open Paste Find Cut Help'],
  [148, 'LaunchApp2'],
  [152, 'LaunchApp1'],
  [163, 'LaunchMail BrowserFavorites'],
  [166, 'BrowserBack BrowserForward'],
  [169, 'Eject'],
  [171, 'MediaTrackNext MediaPlayPause MediaTrackPrevious MediaStop MediaRecord MediaRewind'],
  [179, 'MediaSelect BrowserHome BrowserRefresh'],
  [187, 'NumpadParenLeft NumpadParenRight'],
  [191, 'F13 F14 F15 F16 F17 F18 F19 F20 F21 F22 F23 F24'],
  [209, 'MediaPause'],
  [215, 'MediaPlay MediaFastForward'],
  [225, 'BrowserSearch'],
  [239, 'MailSend MailReply MailForward'],
];

/** The `code` of a page's keyboard event, by the X server's key code. */
export const keyNames = new Map(
  rows.flatMap(([first, names]) => names.split(' ').map((name, index) => [first + index, name])),
);

export const buttonNames = new Map([
  [2, 'MiddleMouseButton'],
  [8, 'X1MouseButton'],
  [9, 'X2MouseButton'],
]);

/** Others can't be heard, and so can't be bound. */
export const knownKeys: ReadonlySet<string> = new Set([
  ...keyNames.values(),
  ...buttonNames.values(),
]);

export function readCombination(name: string): { key: string; modifiers: KeyModifiers } {
  const [key, ...held] = name.split('+');
  const [alt, ctrl, shift, meta] = modifierNames.map(modifier => held.includes(modifier));
  return { key, modifiers: { alt, ctrl, shift, meta } };
}

/** Such as "KeyA+ctrl+shift"; without modifiers, the name of the key. */
export const nameCombination = (key: string, modifiers: Partial<KeyModifiers> = {}) =>
  [key, ...modifierNames.filter(name => modifiers[name])].join('+');
