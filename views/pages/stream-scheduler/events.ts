import type { FacebookDestination, FacebookLiveVideo } from 'services/platforms/facebook';
import { isAhead } from 'services/platforms/youtube/broadcasts';
import type { Broadcast } from 'services/platforms/youtube/data-api';

export type SchedulerPlatform = 'youtube' | 'facebook';

export interface StreamSchedulerEvent {
  platform: SchedulerPlatform;
  id: string;
  /** Its start, in ms. */
  date: number;
  title: string;
  /** Only scheduled ones can be deleted or gone live with. */
  status: 'scheduled' | 'completed';
  facebook?: FacebookDestination;
}

export function convertYTBroadcastToEvent(broadcast: Broadcast): StreamSchedulerEvent {
  const { id = '', snippet = {} } = broadcast;
  return {
    platform: 'youtube',
    id,
    date: Date.parse(snippet.scheduledStartTime || snippet.actualStartTime || ''),
    title: snippet.title ?? '',
    status: isAhead(broadcast) ? 'scheduled' : 'completed',
  };
}

/** Facebook doesn't always name the start: then it is `knownDate`, or the event is on no day. */
export function convertFBLiveVideoToEvent(
  video: FacebookLiveVideo,
  knownDate = Number.NaN,
): StreamSchedulerEvent {
  const { id, title, destinationType = 'me', destinationId = 'me' } = video;
  return {
    platform: 'facebook',
    id,
    date: Date.parse(video.broadcast_start_time || video.planned_start_time || '') || knownDate,
    title,
    status: 'scheduled',
    facebook: { destinationType, destinationId },
  };
}
