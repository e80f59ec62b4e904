/** Large libraries, loaded when they are first needed so that the start doesn't wait for them. */

export const importSocketIOClient = () => import('socket.io-client');

/** Worker only. */
export const importExtractZip = async () => (await import('./extract-zip')).extractZip;

/** Worker only. */
export const importArchiver = () => import('yazl');

/** Worker only. */
export const importCsvParser = () => import('csv-parse/sync');

/** Worker only. */
export const importMimeTypes = () => import('mime-types');

/** Worker only. */
export const importStorageClient = () => import('s3mini');
