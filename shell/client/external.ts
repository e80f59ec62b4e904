import { getIpc } from './ipc';

/** Opens an address in the user's browser. */
export const openExternal = (url: string) => getIpc().send('open-external', url);
