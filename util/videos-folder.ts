import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

/** The desktop writes its users' own names for such folders into a file of shell variables. */
export function findVideosFolder(): string {
  const settings = process.env.XDG_CONFIG_HOME || join(homedir(), '.config');
  try {
    const names = readFileSync(join(settings, 'user-dirs.dirs'), 'utf8');
    const videos = /^XDG_VIDEOS_DIR="(.+)"/m.exec(names)?.[1];
    if (videos) return videos.replace('$HOME', homedir());
  } catch {
    // Without a desktop there is no such file.
  }
  return join(homedir(), 'Videos');
}
