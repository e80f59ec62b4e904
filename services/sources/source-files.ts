import { basename, extname } from 'node:path';
import type { Settings } from 'obs-api';
import { lookAtFile } from 'util/look-at-file';

interface FileType {
  extensions: string[];
  type: string;
  settings: (path: string) => Settings;
}

/** The first that takes a file wins. */
const fileTypes: FileType[] = [
  {
    extensions: ['png', 'jpg', 'jpeg', 'tga', 'bmp'],
    type: 'image_source',
    settings: file => ({ file }),
  },
  {
    // A GIF moves, so it is played.
    extensions: [
      ...['mp4', 'ts', 'mov', 'flv', 'mkv', 'avi', 'mp3', 'ogg', 'aac', 'wav', 'gif', 'webm'],
    ],
    type: 'ffmpeg_source',
    settings: path => ({ is_local_file: true, local_file: path, looping: true }),
  },
  {
    extensions: ['html'],
    type: 'browser_source',
    settings: path => ({ is_local_file: true, local_file: path }),
  },
  {
    extensions: ['txt'],
    type: 'text_gdiplus',
    settings: file => ({ read_from_file: true, file }),
  },
];

/** The source that shows a file, or null when none does. Fails for a file that can't be read. */
export function sourceForFile(path: string) {
  const extension = extname(lookAtFile(path).path).slice(1).toLowerCase();
  const found = fileTypes.find(({ extensions }) => extensions.includes(extension));
  return found ? { name: basename(path), type: found.type, settings: found.settings(path) } : null;
}
