import type { HighlighterClip, VideoInfo } from 'services/highlighter/models';
import { getLocalFileAddress } from 'shell/client/files';

export interface PlaylistItem {
  /** Of a clip its path. The intro may be the file of a clip, or of the outro. */
  key: string;
  isClip: boolean;
  src: string;
  /** The second of its file at which it ends. */
  end: number;
  duration: number;
  enabled: boolean;
}

function toItem({
  path,
  duration = 0,
  startTrim,
  endTrim,
  enabled,
}: HighlighterClip): PlaylistItem {
  const end = duration - endTrim;
  // Players know no exponents, and take an empty range for the whole file.
  const range = [startTrim, Math.max(end, startTrim + 0.002)].map(time => time.toFixed(3));
  const src = `${getLocalFileAddress(path)}#t=${range}`;
  return { key: path, isClip: true, src, end, duration: Math.max(end - startTrim, 0), enabled };
}

/** The reel in its order, with the disabled clips. */
export function buildPlaylist(clips: HighlighterClip[], video: VideoInfo): PlaylistItem[] {
  const around = (key: 'intro' | 'outro'): PlaylistItem[] => {
    const { path, duration } = video[key];
    if (!path || !duration) return [];
    const src = getLocalFileAddress(path);
    return [{ key, isClip: false, src, end: duration, duration, enabled: true }];
  };
  return [...around('intro'), ...clips.map(toItem), ...around('outro')];
}

/** After the last one the reel begins again. Without an enabled item it stays where it is. */
export function findNextEnabledClipIndex(playlist: PlaylistItem[], current: number): number {
  const enabled = playlist.flatMap((item, index) => (item.enabled ? index : []));
  return enabled.find(index => index > current) ?? enabled[0] ?? current;
}

export const sumDurations = (items: PlaylistItem[]) =>
  items.reduce((sum, item) => sum + item.duration, 0);
