import { homedir } from 'node:os';
import { resolve } from 'node:path';

/**
 * A typed path without a root begins at the user's home, also after a "~". One that was pasted can have
 * a blank before it.
 */
export const fromHome = (typed: string) =>
  resolve(homedir(), typed.trimStart().replace(/^~(?=\/|$)/, '.'));
