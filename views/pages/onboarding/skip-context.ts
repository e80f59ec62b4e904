import { createContext } from 'react';

export const skipByDefault = () => true;

/**
 * Lets a step take over the footer's "Skip". With true the footer goes on, with false the step has
 * done so, and with nothing the step is busy and keeps its handler.
 */
export const SkipContext = createContext<{ onSkip(): boolean | undefined }>({
  onSkip: skipByDefault,
});
