import { statfsSync } from 'node:fs';
import type { StartRecord } from 'shell/client/ipc';

/** What the browser needs for its first start. */
const leastBytes = 8 * 2 ** 20;

function isFull(folder: string): boolean {
  try {
    const { bavail, bsize } = statfsSync(folder);
    return bavail * bsize < leastBytes;
  } catch {
    return false; // it isn't there yet
  }
}

/** Why a start has failed, where it is for want of room. */
export function describeFullDisk({ userData, appData, temp }: StartRecord['paths']) {
  const folder = [userData, appData, temp].find(isFull);
  return folder ? `There is no free space left on the disk of ${folder}.` : null;
}
