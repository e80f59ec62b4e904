/** Plain JavaScript, as the start looks before anything is built. */
import { accessSync } from 'node:fs';
import { quoteForShell } from './quote-for-shell.mjs';

export const isForbidden = rights => path => {
  try {
    accessSync(path, rights);
    return false;
  } catch (error) {
    return error.code === 'EACCES';
  }
};

/** For a user in whose folder root has written. */
export function describeLostRights(path, folder) {
  // The slash is for data that a link leads to. What has been copied can lack the rights of its owner too.
  const data = quoteForShell(`${folder}/`);
  const command = `sudo chown -R ${process.getuid?.()} ${data} && chmod -R u+rwX ${data}`;
  return `You lack the rights to ${path}. If the data there are yours, this command gives them back:\n\n  ${command}\n`;
}
