import { join } from 'node:path';
import { getStartRecord } from 'shell/client/ipc';

/** The path of a file that ships with the studio for the engine to read. Worker only. */
export const getSharedResource = (relativePath: string) =>
  join(getStartRecord().paths.app, 'shared-resources', relativePath);
