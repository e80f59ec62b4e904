/// <reference types="@maxim_mazurok/gapi.client.youtube-v3" />
import { encode } from 'fast-png';
import { plainPages } from '../pages';
import { demand, noContent, Refusal, Reply } from '../replies';
import type { ReceivedRequest } from '../request';
import type { Routes, Service } from '../server';
import type { Tokens } from '../tokens';
import { checkQuery, checkTexts, ingestTitleBytes, mostBroadcasts } from './youtube-limits';
import { YoutubeUploads } from './youtube-uploads';

type Broadcast = gapi.client.youtube.LiveBroadcast;
type LiveStream = gapi.client.youtube.LiveStream;
type Video = gapi.client.youtube.Video;

const categories: gapi.client.youtube.VideoCategory[] = [
  { id: '10', snippet: { title: 'Music', assignable: true } },
  { id: '18', snippet: { title: 'Short Movies', assignable: false } },
  { id: '20', snippet: { title: 'Gaming', assignable: true } },
  { id: '22', snippet: { title: 'People & Blogs', assignable: true } },
  { id: '27', snippet: { title: 'Education', assignable: true } },
];

/**
 * The broadcastStatus of a query, with the values of lifeCycleStatus that it covers. A status that
 * is not listed here finds nothing.
 */
const lifeCycles: Record<string, string[]> = {
  active: ['live'],
  upcoming: ['created', 'ready'],
  completed: ['complete'],
};

/** YouTube's Data API, pictures and site. Tests read and set its members. */
export class Youtube implements Service {
  isLiveEnabled = true;
  viewers = 23;
  subscribers = 1200;
  readonly broadcasts = new Map<string, Broadcast>();
  readonly streams = new Map<string, LiveStream>();
  /** Each broadcast has one, under the same id. */
  readonly videos = new Map<string, Video>();
  readonly thumbnails = new Map<string, { type: string; bytes: Buffer }>();
  readonly routes: Routes;
  private uploader: YoutubeUploads;
  /**
   * Broadcasts and streams share this count, so the first two can be broadcast-1 and stream-2.
   */
  private count = 0;

  constructor(private tokens: Tokens) {
    this.uploader = new YoutubeUploads(tokens);
    // Field initializers run before this body, so liveRoutes and videoRoutes are already there,
    // but the uploader has to be made first.
    this.routes = { ...this.liveRoutes, ...this.videoRoutes, ...this.uploader.routes, ...pages };
  }

  /** Of the stream that is bound to that broadcast. */
  keyOf(broadcastId: string) {
    // Follows the broadcast to its bound stream, and that to its key. An unknown broadcast, or one
    // without a stream, gives undefined.
    const streamId = this.broadcasts.get(broadcastId)?.contentDetails?.boundStreamId;
    return this.streams.get(streamId ?? '')?.cdn?.ingestionInfo?.streamName;
  }

  get uploads() {
    return this.uploader.uploads;
  }

  /**
   * The default of reason is worked out from the status: a 401 without a reason becomes authError,
   * any other becomes badRequest. A reason that the Refusal brings, such as notFound, is kept.
   */
  describe({ status, message, reason = status === 401 ? 'authError' : 'badRequest' }: Refusal) {
    return { error: { code: status, message, errors: [{ message, reason }] } };
  }

  /** As if the user had scheduled it on the site. */
  addBroadcast({ snippet, contentDetails, status }: Broadcast): Broadcast {
    const id = `broadcast-${++this.count}`;
    const broadcast: Broadcast = {
      id,
      snippet: { description: '', publishedAt: new Date().toISOString(), ...snippet },
      contentDetails: {
        enableEmbed: true,
        recordFromStart: true,
        enableContentEncryption: false,
        startWithSlate: false,
        monitorStream: { enableMonitorStream: true, broadcastStreamDelayMs: 0 },
        ...contentDetails,
      },
      status: { lifeCycleStatus: 'created', privacyStatus: 'public', ...status },
    };
    this.broadcasts.set(id, broadcast);
    const { title, description } = broadcast.snippet!;
    // The video holds its own copy of the title and description, so a later change of the
    // broadcast has to be carried over to it.
    this.videos.set(id, { id, snippet: { title, description, categoryId: '22' } });
    return broadcast;
  }

  private liveRoutes: Routes = {
    'GET /youtube/v3/liveBroadcasts': (request): gapi.client.youtube.LiveBroadcastListResponse => {
      this.admitLive(request);
      const { id, mine, broadcastStatus, maxResults = '5', pageToken = '0' } = request.query;
      // Counts the filters that are present, even empty ones. With none, or with both mine and
      // broadcastStatus, the call is a mistake.
      const filters = [id, mine, broadcastStatus].filter(filter => filter !== undefined);
      demand(filters.length === 1, 'one of id, mine and broadcastStatus');
      const found = [...this.broadcasts.values()].filter(
        ({ id: other, status }) =>
          mine || other === id || lifeCycles[broadcastStatus]?.includes(status!.lifeCycleStatus!),
      );
      demand(Number(maxResults) <= mostBroadcasts, `at most ${mostBroadcasts} broadcasts at once`);
      // The page token is simply the index of the first item, as text. With 12 broadcasts and the
      // default of 5, the pages start at 0, 5 and 10; the last would end at 15, beyond the 12, so
      // it gets no nextPageToken.
      const [start, end] = [Number(pageToken), Number(pageToken) + Number(maxResults)];
      return {
        items: found.slice(start, end).map(broadcast => showBroadcast(broadcast, request)),
        ...(found.length > end && { nextPageToken: String(end) }),
      };
    },
    'POST /youtube/v3/liveBroadcasts': request => {
      this.admitLive(request);
      return showBroadcast(this.addBroadcast(readBroadcast(request)), request);
    },
    'PUT /youtube/v3/liveBroadcasts': request => {
      this.admitLive(request);
      const monitor = 'contentDetails.monitorStream';
      const required = [
        'id',
        `${monitor}.enableMonitorStream`,
        `${monitor}.broadcastStreamDelayMs`,
      ];
      // An update must name both settings of the monitor stream, because the sent monitorStream
      // replaces the stored one whole.
      const change = readBroadcast(request, ...required);
      const broadcast = find(this.broadcasts, change.id!);
      // Members that the change leaves out stay as they were, such as the boundStreamId. The
      // update of a video works otherwise and replaces its snippet.
      Object.assign(broadcast.snippet!, change.snippet);
      Object.assign(broadcast.contentDetails!, change.contentDetails);
      Object.assign(broadcast.status!, change.status);
      const { title, description } = broadcast.snippet!;
      // Keeps the copy in step with the broadcast. The category stays, since only these two texts
      // are assigned.
      Object.assign(find(this.videos, change.id!).snippet!, { title, description });
      return showBroadcast(broadcast, request);
    },
    'DELETE /youtube/v3/liveBroadcasts': request => {
      this.admitLive(request);
      // An unknown id is refused here, before anything is deleted. The bound stream stays in its
      // own map.
      const { id } = find(this.broadcasts, request.parameter('id'));
      this.broadcasts.delete(id!);
      this.videos.delete(id!);
      return noContent();
    },
    'POST /youtube/v3/liveBroadcasts/bind': request => {
      this.admitLive(request);
      const broadcast = find(this.broadcasts, request.parameter('id'));
      const stream = find(this.streams, request.parameter('streamId'));
      // This id is the link that keyOf follows. A second bind overwrites it, so a broadcast has
      // one stream at most.
      broadcast.contentDetails!.boundStreamId = stream.id;
      broadcast.status!.lifeCycleStatus = 'ready';
      return showBroadcast(broadcast, request);
    },
    'GET /youtube/v3/liveStreams': (request): gapi.client.youtube.LiveStreamListResponse => {
      this.admitLive(request);
      const { id, mine } = request.query;
      // Exactly one of the two must be there; an empty text counts as missing.
      demand(!id !== !mine, 'one of id and mine');
      const found = [...this.streams.values()].filter(stream => mine || stream.id === id);
      return { items: found.map(stream => askedParts(stream, request)) };
    },
    'POST /youtube/v3/liveStreams': request => {
      this.admitLive(request);
      const required = ['snippet.title', 'cdn.frameRate', 'cdn.ingestionType', 'cdn.resolution'];
      const sent = request.fields<LiveStream>('json', ...required);
      // The limit is in bytes, so 64 letters like "é" fit into the 128, but 65 make 130 and are
      // refused.
      const bytes = Buffer.byteLength(sent.snippet!.title!);
      demand(bytes <= ingestTitleBytes, `a stream title of at most ${ingestTitleBytes} bytes`);
      const id = `stream-${++this.count}`;
      // The key is issued here and placed after the sent cdn, so an ingestionInfo in the request
      // cannot replace it.
      const ingestionInfo = { streamName: this.tokens.issue('youtube-key') };
      const stream: LiveStream = { ...sent, id, cdn: { ...sent.cdn, ingestionInfo } };
      this.streams.set(id, stream);
      return askedParts(stream, request);
    },
  };

  private videoRoutes: Routes = {
    'GET /youtube/v3/videoCategories': (request): gapi.client.youtube.VideoCategoryListResponse => {
      this.admit(request);
      demand(/^[A-Z]{2}$/.test(request.parameter('regionCode')), 'a region of two letters');
      request.parameter('hl');
      return { items: categories.map(category => askedParts(category, request)) };
    },
    'GET /youtube/v3/videos': (request): gapi.client.youtube.VideoListResponse => {
      this.admit(request);
      const video = this.videos.get(request.parameter('id'));
      // A video shares its id with its broadcast, whose state decides between an end time and a
      // number of viewers. The end time is the moment of the request, so it differs from one call
      // to the next.
      const isOver = this.broadcasts.get(video?.id ?? '')?.status?.lifeCycleStatus === 'complete';
      const liveStreamingDetails = isOver
        ? { actualEndTime: new Date().toISOString() }
        : { concurrentViewers: String(this.viewers) };
      // An unknown id gives an empty list, where the routes that use find answer 404.
      return { items: video ? [askedParts({ ...video, liveStreamingDetails }, request)] : [] };
    },
    'PUT /youtube/v3/videos': request => {
      this.admit(request);
      const { id, snippet } = request.fields<Video>('json', 'id', 'snippet.title');
      checkTexts(snippet);
      // A missing or unknown categoryId finds no category and fails the demand below, as does
      // "18", which exists but cannot be assigned.
      const category = categories.find(({ id }) => id === snippet!.categoryId);
      demand(category?.snippet?.assignable, 'a category that can be assigned');
      // What an update leaves out is deleted.
      return askedParts(Object.assign(find(this.videos, id!), { snippet }), request);
    },
    'GET /youtube/v3/channels': (request): gapi.client.youtube.ChannelListResponse => {
      this.admit(request);
      request.parameter('mine');
      const statistics = { subscriberCount: String(this.subscribers) };
      return { items: [askedParts({ id: 'UCann', statistics }, request)] };
    },
    'POST /upload/youtube/v3/thumbnails/set': (
      request,
    ): gapi.client.youtube.ThumbnailSetResponse => {
      this.admit(request);
      const { id } = find(this.videos, request.parameter('videoId'));
      const type = request.headers['content-type'] ?? '';
      // The length is part of the condition, so an empty body fails even with the right type.
      demand(/^image\/(png|jpeg)$/.test(type) && request.bytes.length, 'a PNG or JPEG picture');
      this.thumbnails.set(id!, { type, bytes: request.bytes });
      return { items: [{ default: { url: thumbnailOf(id!, request) } }] };
    },
    'GET /vi/:id/:file': (_, id) => {
      // An id without a picture of its own gets the grey one, so the addresses in thumbnails lead
      // to an image from the start.
      const { type, bytes } = this.thumbnails.get(id) ?? greyThumbnail();
      return new Reply(200, { 'content-type': type }, bytes);
    },
  };

  private admit(request: ReceivedRequest) {
    this.tokens.check(request.token(), 'youtube');
    checkQuery(request);
  }

  /**
   * For the routes of broadcasts and streams. Those of videos, channels and thumbnails use admit
   * alone, so they go on working while live streaming is disabled.
   */
  private admitLive(request: ReceivedRequest) {
    this.admit(request);
    if (this.isLiveEnabled) return;
    const message = 'The user is not enabled for live streaming.';
    throw new Refusal(403, message, 'liveStreamingNotEnabled');
  }
}

const pages = plainPages({
  '/live_chat': 'YouTube chat',
  '/live_dashboard_splash': 'Enable live streaming',
  '/video/:id/livestreaming': 'YouTube Studio',
  '/watch': 'Ann on YouTube',
});

/**
 * Throws a plain Refusal, so asking for something that is gone is answered with 404 but not noted
 * as a mistake.
 */
function find<Resource>(resources: Map<string, Resource>, id: string): Resource {
  const resource = resources.get(id);
  if (!resource) throw new Refusal(404, `${id} was not found`, 'notFound');
  return resource;
}

/** An answer has the id, and no more than the request's `part` names. */
function askedParts<Resource extends object>(resource: Resource, request: ReceivedRequest) {
  // With part=snippet,status a broadcast loses its contentDetails. The members that remain are the
  // stored objects and not copies, so callers should only pass them on.
  const parts = ['id', ...request.parameter('part').split(',')];
  const entries = Object.entries(resource).filter(([name]) => parts.includes(name));
  return Object.fromEntries(entries) as Partial<Resource>;
}

/**
 * Both creating and updating a broadcast go through here. A missing or malformed start time is a
 * Mistake, while an empty title or a start in the past is a Refusal with YouTube's reason.
 */
function readBroadcast(request: ReceivedRequest, ...required: string[]) {
  const broadcast = request.fields<Broadcast>('json', 'status.privacyStatus', ...required);
  const { title, scheduledStartTime = '' } = broadcast.snippet ?? {};
  demand(/^\d{4}-\d\d-\d\dT/.test(scheduledStartTime), 'a scheduledStartTime of ISO 8601');
  if (!title) throw new Refusal(400, 'Title is invalid', 'invalidTitle');
  checkTexts(broadcast.snippet);
  // A date that fits the pattern but does not exist, such as 2030-13-01T10:00:00Z, parses to NaN.
  // The comparison is then false, and it is refused like a past one.
  if (Date.parse(scheduledStartTime) > Date.now()) return broadcast;
  throw new Refusal(400, 'Scheduled start time must be in the future', 'invalidScheduledStartTime');
}

const thumbnailOf = (id: string, { origin }: ReceivedRequest) => `${origin}/vi/${id}/default.jpg`;

/**
 * The address depends on the origin of the request, so it is added to a copy on the way out and
 * not stored.
 */
function showBroadcast(broadcast: Broadcast, request: ReceivedRequest): Broadcast {
  const thumbnails = { default: { url: thumbnailOf(broadcast.id!, request) } };
  return askedParts({ ...broadcast, snippet: { ...broadcast.snippet, thumbnails } }, request);
}

function greyThumbnail() {
  const [width, height] = [160, 90];
  // One byte for each pixel, 14400 in all, since the picture has a single channel.
  const data = new Uint8Array(width * height).fill(128);
  return { type: 'image/png', bytes: Buffer.from(encode({ width, height, data, channels: 1 })) };
}
