import type { FacebookEvent, FacebookGoLiveSettings, FacebookLiveVideo } from './records';

export const VIDEO_FIELDS = [
  'title',
  'description',
  'stream_url',
  'planned_start_time',
  'permalink_url',
  'video',
];

export const newVideoFields = [
  'title',
  'description',
  'planned_start_time',
  'permalink_url',
  'stream_url',
  'dash_preview_url',
  'video',
];

const day = 86_400_000;
const scheduled = 'SCHEDULED_UNPUBLISHED';

const toSeconds = (time: number | string) => Math.round(new Date(time).getTime() / 1000);

export const describeNewVideo = ({ title, description, privacy }: FacebookGoLiveSettings) => ({
  title,
  description,
  ...(privacy?.value && { privacy }),
});

export function describeChangedVideo(settings: FacebookGoLiveSettings, switchToLive: boolean) {
  const { event_params: event = {} } = settings;
  const status = switchToLive && { status: 'LIVE_NOW' };
  const start = event.start_time && { start_time: toSeconds(event.start_time) };
  return {
    ...describeNewVideo(settings),
    ...status,
    ...(Object.keys(event).length > 0 && { event_params: { ...event, ...start, ...status } }),
  };
}

export const describeScheduledVideo = (startTime: number, settings: FacebookGoLiveSettings) => ({
  ...describeNewVideo(settings),
  event_params: { start_time: toSeconds(startTime), status: scheduled },
});

export const isUpcoming = ({ start_time }: FacebookEvent) =>
  !start_time || Math.abs(Date.parse(start_time) - Date.now()) <= day;

/** Facebook lists scheduled videos as events. */
export const toLiveVideo = (event: FacebookEvent): FacebookLiveVideo => ({
  id: event.id,
  title: event.name,
  description: event.description,
  stream_url: '',
  permalink_url: '',
  event_params: { start_time: toSeconds(event.start_time || Date.now()), status: scheduled },
  status: scheduled,
  game: '',
  video: { id: event.id },
  broadcast_start_time: event.start_time,
});
