/**
 * For the desktop's dialogs. In a session without a language, or with one that isn't installed, they would
 * answer with "?" for every letter beyond ASCII, and refuse to ask a question that has one.
 */
export const dialogEnvironment = () => ({ ...process.env, CHARSET: 'UTF-8' });
