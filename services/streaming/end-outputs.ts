import { NodeObs } from 'obs-api';
import { filter, firstValueFrom, type Observable, race, timer } from 'rxjs';
import type { StreamOutputs } from './stream-outputs';
import type { StreamingService } from './streaming-service';

/** The last file is announced right after the end of its recording, unless there is none. */
const announcementLimit = 1000;

export const untilOffline = (statuses: Observable<string>) =>
  firstValueFrom(statuses.pipe(filter(status => status === 'offline')));

async function untilRecorded({ recordingStatusChange, latestRecordingPath }: StreamingService) {
  await untilOffline(recordingStatusChange);
  await firstValueFrom(race(latestRecordingPath, timer(announcementLimit)));
}

export async function endStream(streaming: StreamingService, streams: StreamOutputs) {
  const isOffline = streaming.isStreaming && untilOffline(streaming.streamingStatusChange);
  // Nobody waits for a delay to run out.
  if (streaming.delayEnabled) streams.stopAtOnce();
  else streams.stop();
  await isOffline;
}

/** Stops whatever runs, without a question. Settles once the last file is complete and announced. */
export async function endOutputs(streaming: StreamingService, streams: StreamOutputs) {
  const ends = [
    endStream(streaming, streams),
    streaming.isReplayBufferActive && untilOffline(streaming.replayBufferStatusChange),
    streaming.isRecording && untilRecorded(streaming),
  ];
  NodeObs.OBS_service_stopReplayBuffer(false);
  NodeObs.OBS_service_stopRecording();
  await Promise.all(ends);
}
