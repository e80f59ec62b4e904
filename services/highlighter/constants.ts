import { join } from 'node:path';
import { getAddress } from 'services/hosts/addresses';
import { getStartRecord } from 'shell/client/ipc';

/** The engine uses the system's commands, and so does the highlighter. */
export const FFMPEG_EXE = 'ffmpeg';
export const FFPROBE_EXE = 'ffprobe';

/** A scrub sprite is one row of that many pictures of that size, taken evenly over the clip. */
export const SCRUB_WIDTH = 320;
export const SCRUB_HEIGHT = 180;
export const SCRUB_FRAMES = 20;

/** Seconds, of picture and sound at the end of a reel. */
export const FADE_OUT_DURATION = 1;

export const SUPPORTED_FILE_TYPES = ['mp4', 'mov', 'mkv'];

/** Worker only. */
export const getScrubSpriteDirectory = () => join(getStartRecord().paths.userData, 'highlighter');

export function getDetectorManifestUrl(environment: 'staging' | 'production') {
  const system = getStartRecord().platform === 'linux' ? 'linux' : 'win';
  return getAddress('highlighterBuilds', `/${environment}/manifest_${system}_x86_64.json`);
}
