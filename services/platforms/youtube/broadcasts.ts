import type { CanvasDisplay } from 'services/video/canvas-display';
import { withoutGaps } from 'util/records';
import type { PlatformSettings } from '../platform-interface';
import type { Broadcast, Video } from './data-api';
import { toYoutubeTexts } from './texts';

export type PrivacyStatus = 'public' | 'unlisted' | 'private';

export interface YoutubeSettings extends PlatformSettings {
  /** Empty for a new broadcast. */
  broadcastId?: string;
  description: string;
  categoryId?: string;
  /** YouTube starts the broadcast when the stream arrives, and ends it when that stops. */
  enableAutoStart?: boolean;
  enableAutoStop?: boolean;
  /** Viewers may pause and rewind. */
  enableDvr?: boolean;
  projection?: 'rectangular' | '360';
  latencyPreference?: 'normal' | 'low' | 'ultraLow';
  privacyStatus?: PrivacyStatus;
  selfDeclaredMadeForKids?: boolean;
  /** Empty, "default" for YouTube's own picture, a data address, or the web address of one that is set. */
  thumbnail?: string;
  /** Only for scheduling: in ms, or as a text. */
  scheduledStartTime?: number | string;
  display?: CanvasDisplay | 'both';
}

const minute = 60_000;
const day = 86_400_000;

/** It must lie ahead when the request arrives. At a full minute it could be taken for a planned one. */
function getNextStart() {
  const start = new Date(Date.now() + minute);
  if (start.getSeconds() === 0) start.setSeconds(1);
  return start;
}

export function describeNewBroadcast(settings: YoutubeSettings): Broadcast {
  const { privacyStatus, selfDeclaredMadeForKids } = settings;
  const { enableAutoStart, enableAutoStop, enableDvr, projection, latencyPreference } = settings;
  const { scheduledStartTime: planned } = settings;
  const start = planned ? new Date(planned) : getNextStart();
  return {
    snippet: { ...toYoutubeTexts(settings), scheduledStartTime: start.toISOString() },
    contentDetails: { enableAutoStart, enableAutoStop, enableDvr, projection, latencyPreference },
    status: { privacyStatus, selfDeclaredMadeForKids },
  };
}

/**
 * What isn't given stays as it is: YouTube resets what an update leaves out. It refuses some changes while
 * the broadcast is live.
 */
export function describeChangedBroadcast(
  broadcast: Broadcast,
  settings: Partial<YoutubeSettings>,
  isLive: boolean,
): Broadcast {
  const current = broadcast.contentDetails ?? {};
  const { title = '', description = '' } = broadcast.snippet ?? {};
  const wanted = describeNewBroadcast({ title, description, ...withoutGaps(settings) });
  const { enableAutoStart, enableAutoStop, enableDvr, monitorStream } = current;
  const { projection, latencyPreference } = current;
  return {
    id: broadcast.id,
    snippet: wanted.snippet,
    contentDetails: {
      enableAutoStop,
      enableDvr,
      ...{ enableAutoStart, projection, latencyPreference },
      ...withoutGaps(wanted.contentDetails!),
      ...(isLive && { enableAutoStart, projection, latencyPreference }),
      enableEmbed: current.enableEmbed,
      recordFromStart: current.recordFromStart,
      enableContentEncryption: current.enableContentEncryption,
      startWithSlate: current.startWithSlate,
      monitorStream: {
        enableMonitorStream: monitorStream?.enableMonitorStream,
        broadcastStreamDelayMs: monitorStream?.broadcastStreamDelayMs,
      },
    },
    status: { ...broadcast.status, ...withoutGaps(wanted.status!) },
  };
}

export function describeVideoIn(categoryId: string, { id, snippet }: Video): Video {
  const { title, description, tags, defaultAudioLanguage, scheduledStartTime } = snippet ?? {};
  return {
    id,
    snippet: {
      title,
      description,
      tags,
      // It stands for "no language", which YouTube reports but doesn't take back.
      defaultAudioLanguage: defaultAudioLanguage === 'zxx' ? undefined : defaultAudioLanguage,
      scheduledStartTime,
      categoryId,
    },
  };
}

export function readSettings(broadcast: Broadcast, video: Video): YoutubeSettings {
  const { snippet, status, contentDetails } = broadcast;
  return {
    broadcastId: broadcast.id,
    title: snippet?.title ?? '',
    description: snippet?.description ?? '',
    privacyStatus: status?.privacyStatus,
    selfDeclaredMadeForKids: status?.selfDeclaredMadeForKids,
    enableAutoStart: contentDetails?.enableAutoStart,
    enableAutoStop: contentDetails?.enableAutoStop,
    enableDvr: contentDetails?.enableDvr,
    projection: contentDetails?.projection as YoutubeSettings['projection'],
    latencyPreference: contentDetails?.latencyPreference as YoutubeSettings['latencyPreference'],
    categoryId: video.snippet?.categoryId,
    thumbnail: snippet?.thumbnails?.default?.url,
  };
}

/** In ms; NaN when it has none. */
export const getStart = ({ snippet }: Broadcast) => Date.parse(snippet?.scheduledStartTime ?? '');

export const startsWithinADay = (broadcast: Broadcast) =>
  Math.abs(getStart(broadcast) - Date.now()) < day;

/** Its viewers have seen nothing of it yet. */
export const isAhead = ({ status }: Broadcast) =>
  ['created', 'ready'].includes(status?.lifeCycleStatus ?? '');
