import type { KeyboardEvent } from 'react';

/** For the `onKeyDown` of a menu or a bar: its arrows don't also nudge the selected items of the scene. */
export function keepArrowKeys(event: KeyboardEvent) {
  if (event.key.startsWith('Arrow')) event.stopPropagation();
}
