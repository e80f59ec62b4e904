export type * from './records';
export { ERecordingState, EReplayBufferState, EStreamingState } from './records';
export { StreamInfoView } from './stream-info-view';
export { StreamingService } from './streaming-service';
