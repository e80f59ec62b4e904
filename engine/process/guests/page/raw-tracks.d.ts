/** Chromium's ways between a track and its raw frames, as far as they are used here. */
declare class MediaStreamTrackProcessor<Frame> {
  constructor(options: { track: MediaStreamTrack; maxBufferSize?: number });
  readonly readable: ReadableStream<Frame>;
}

declare class MediaStreamTrackGenerator extends MediaStreamTrack {
  constructor(options: { kind: string });
  readonly writable: WritableStream<VideoFrame | AudioData>;
}
