/// <reference types="@maxim_mazurok/gapi.client.youtube-v3" />
import { getAddress } from 'services/hosts/addresses';
import { endpointsAt } from '../endpoints';

export type Broadcast = gapi.client.youtube.LiveBroadcast;
export type LiveStream = gapi.client.youtube.LiveStream;
export type VideoCategory = gapi.client.youtube.VideoCategory;

/** The published description has no start time in a video's snippet. */
export type Video = gapi.client.youtube.Video & { snippet?: { scheduledStartTime?: string } };

type Broadcasts = gapi.client.youtube.LiveBroadcastsResource;
type LiveStreams = gapi.client.youtube.LiveStreamsResource;
type Videos = gapi.client.youtube.VideosResource;
type Categories = gapi.client.youtube.VideoCategoriesResource;
type Channels = gapi.client.youtube.ChannelsResource;

type Method = (...args: never[]) => unknown;
type Query<Call extends Method> = NonNullable<Parameters<Call>[0]>;

export type BroadcastQuery = Query<Broadcasts['list']>;

export interface YoutubeError {
  error?: { message?: string; errors?: { reason?: string }[] };
}

export const getApiBase = () => getAddress('googleApi', '/youtube/v3');

export const getUploadAddress = (path: string) =>
  getAddress('googleApi', `/upload/youtube/v3${path}`);

const call = endpointsAt(getApiBase);

/** The calls of YouTube's API that the studio makes. */
export const dataApi = {
  listBroadcasts: call<BroadcastQuery, gapi.client.youtube.LiveBroadcastListResponse>(
    'GET',
    '/liveBroadcasts',
  ),
  insertBroadcast: call<Query<Broadcasts['insert']>, Broadcast, Broadcast>(
    'POST',
    '/liveBroadcasts',
  ),
  /** The description knows the `id` in the body alone. */
  updateBroadcast: call<Query<Broadcasts['update']> & { id: string }, Broadcast, Broadcast>(
    'PUT',
    '/liveBroadcasts',
  ),
  deleteBroadcast: call<Query<Broadcasts['delete']>, unknown>('DELETE', '/liveBroadcasts'),
  bindBroadcast: call<Query<Broadcasts['bind']>, Broadcast>('POST', '/liveBroadcasts/bind'),
  listLiveStreams: call<Query<LiveStreams['list']>, gapi.client.youtube.LiveStreamListResponse>(
    'GET',
    '/liveStreams',
  ),
  insertLiveStream: call<Query<LiveStreams['insert']>, LiveStream, LiveStream>(
    'POST',
    '/liveStreams',
  ),
  listVideos: call<Query<Videos['list']>, { items?: Video[] }>('GET', '/videos'),
  updateVideo: call<Query<Videos['update']>, Video, Video>('PUT', '/videos'),
  listCategories: call<Query<Categories['list']>, gapi.client.youtube.VideoCategoryListResponse>(
    'GET',
    '/videoCategories',
  ),
  listChannels: call<Query<Channels['list']>, gapi.client.youtube.ChannelListResponse>(
    'GET',
    '/channels',
  ),
};
