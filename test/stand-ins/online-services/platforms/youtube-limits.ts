/*
 * Holds limits that YouTube sets for names in a query and for the texts of a video. Both checks
 * end in demand, so a breach throws a Mistake, which the server notes, and not a plain Refusal.
 */
import { demand } from '../replies';
import type { ReceivedRequest } from '../request';

export const mostBroadcasts = 50;
export const ingestTitleBytes = 128;

const resource = ['part', 'id'];

/** What a call may ask for. YouTube takes any other name for a mistake, or leaves it unread. */
const parameters: Record<string, string[]> = {
  'GET /youtube/v3/liveBroadcasts': [
    ...resource,
    ...['mine', 'broadcastStatus', 'broadcastType', 'maxResults', 'pageToken'],
  ],
  'POST /youtube/v3/liveBroadcasts/bind': [...resource, 'streamId'],
  'GET /youtube/v3/liveStreams': [...resource, 'mine', 'maxResults', 'pageToken'],
  'GET /youtube/v3/videoCategories': [...resource, 'regionCode', 'hl'],
  'GET /youtube/v3/channels': [...resource, 'mine', 'maxResults', 'pageToken'],
  'POST /upload/youtube/v3/thumbnails/set': ['videoId'],
};

export function checkQuery({ call, query }: ReceivedRequest) {
  // A call without an entry, such as PUT /youtube/v3/videos, may carry only part and id. An entry
  // replaces that default, so thumbnails/set refuses even part.
  const known = parameters[call] ?? resource;
  for (const name of Object.keys(query)) demand(known.includes(name), `no parameter ${name}`);
}

/** Of a broadcast or a video. */
export function checkTexts({
  title = '',
  description = '',
}: gapi.client.youtube.VideoSnippet = {}) {
  demand(title.length <= 100, 'a title of at most 100 characters');
  // The title is counted in UTF-16 units and the description in bytes: "é" is one there and two
  // here.
  demand(Buffer.byteLength(description) <= 5000, 'a description of at most 5000 bytes');
  demand(!/[<>]/.test(title + description), 'texts without < and >');
}
