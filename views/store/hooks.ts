import { useReducer, useState } from 'react';

/** Gives a function that renders the view again. */
export const useForceUpdate = (): (() => void) => useReducer((count: number) => count + 1, 0)[1];

/** Runs `create` in the view's first render and keeps its result. */
export const useOnCreate = <T>(create: () => T): T => useState(create)[0];
