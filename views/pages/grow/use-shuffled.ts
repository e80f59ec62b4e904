import { useState } from 'react';

/** The list in a random order, which stays for as long as the view does. */
export function useShuffled<Entry>(getList: () => Entry[]): Entry[] {
  return useState(() =>
    getList()
      .map(entry => ({ entry, lot: Math.random() }))
      .sort((one, other) => one.lot - other.lot)
      .map(({ entry }) => entry),
  )[0];
}
