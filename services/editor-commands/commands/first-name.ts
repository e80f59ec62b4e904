import type { Selection } from 'services/selection';

/** What the menu calls a selection: the name of its topmost node. */
export const firstName = (selection: Selection): string => selection.getNodes()[0]?.name ?? '';
