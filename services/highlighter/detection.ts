/*
 * Takes a recording from the detector's answer to finished clips, and writes each step into its
 * stream's record. `run` prepares the detector, registers itself in `runs`, waits for the
 * highlights and leaves the cutting to `cut`, which goes on after `run` is fulfilled. Later
 * changes to the record pass through `write`, which refuses a run that is no longer the registered
 * one; this keeps late results out of the state after a restart, a deletion or a newer run.
 * `cancel` stops just the detector, while `abandon` also ends the cutting and unregisters the run.
 */
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { Inject } from 'services/core';
import { $t } from 'services/i18n';
import type { UserService } from 'services/user';
import { ProcessTree } from 'util/process-tree';
import { replaceFile } from 'util/replace-file';
import type { ClipLibrary } from './clip-library';
import { cutHighlightClips } from './cut-highlight-clips';
import { getHighlightClips } from './detector/get-highlight-clips';
import { type DetectorInstallation, describeMissingDetector } from './detector/installation';
import { ProgressTracker } from './detector/progress-tracker';
import { AiHighlighterUpdater } from './detector/updater';
import { extractDateTimeFromPath } from './file-helpers';
import { EGame } from './games';
import {
  type AiHighlight,
  EAiDetectionState,
  type HighlightedStream,
  isAiClip,
  type Milestone,
  type StreamInformation,
} from './models';
import { HighlighterPart } from './service-part';
import { belongsTo } from './state';

const delayedStart = 5000;

/** One attempt at one stream. It counts for as long as it is the last one at a stream that exists. */
interface Run {
  stream: HighlightedStream;
  canceller: AbortController;
  /** Ends the cutting too, which the user's cancel doesn't. */
  abandoner: AbortController;
}

/**
 * An empty title or id counts as missing, hence `||`. Without a title, the date in a path such as
 * `2024-05-01 20-00-00.mp4` becomes the title.
 */
const createStream = (path: string, { id, title, game }: StreamInformation): HighlightedStream => ({
  id: id || 'noId',
  title: title?.replace(/[\\/:"*?<>|]+/g, ' ') || extractDateTimeFromPath(path) || 'awesome-stream',
  game: game || EGame.UNSET,
  date: new Date().toISOString(),
  path,
  state: { type: EAiDetectionState.IN_PROGRESS, progress: 0 },
});

/** Takes a recording through the detector and the cutting, and keeps its stream's record in step. */
export class Detection extends HighlighterPart {
  @Inject() private userService!: UserService;

  private runs = new Map<string, Run>();

  constructor(
    private installation: DetectorInstallation,
    private library: ClipLibrary,
  ) {
    super();
  }

  /** Fulfilled when the detector has answered; the clips follow. */
  async run(path: string, information: StreamInformation, delayStart: boolean) {
    const { highlighter } = this;
    if (!highlighter.aiHighlighterFeatureEnabled) {
      return console.info('HighlighterService: Not enabled');
    }
    const hasDetector = await this.installation.prepare(information.id);
    const run: Run = {
      stream: createStream(path, information),
      canceller: new AbortController(),
      abandoner: new AbortController(),
    };
    const { id: streamId, game } = run.stream;
    // Stops the detector of an earlier run at this stream. It has to come before `set`, as it
    // deletes the stream's entry.
    this.abandon(streamId);
    this.runs.set(streamId, run);
    // The same array is filled by the callback below and read by `writeMilestones`, so a restart
    // finds what a failed run had reached.
    const milestones: Milestone[] = [];
    highlighter.streamMilestones = { streamId, milestones };
    // Comes before the check for the detector, because `fail` can only write to a record that
    // exists.
    const added = highlighter.addStream(run.stream);
    if (!hasDetector) return this.fail(run, describeMissingDetector(), 'There is no detector');
    await added;

    const tracker = new ProgressTracker(progress => this.write(run, { progress }));
    const { signal } = run.canceller;
    try {
      // A cancel doesn't shorten the pause; it takes effect when `getHighlightClips` sees the
      // aborted signal.
      if (delayStart) await highlighter.wait(delayedStart);
      this.recordAi('StartDetection', { streamId, timeStamp: Date.now(), game });
      const highlights = await getHighlightClips(
        path,
        this.userService.getLocalUserId(),
        undefined,
        signal,
        progress => tracker.updateProgressFromHighlighter(progress),
        information.milestonesPath,
        milestone => {
          milestones.push(milestone);
          const details = { milestone: milestone.name, streamId, timeStamp: Date.now(), game };
          this.recordAi('DetectionMilestone', details);
        },
        game === EGame.UNSET ? undefined : game,
      );
      this.recordAi('Detection', { clips: highlights.length, game, streamId });
      // Not awaited, so that callers go on once the detector has answered. The tracker lives until
      // the cutting ends, and `cut` reports its own failures.
      void this.cut(run, highlights).finally(() => tracker.destroy());
    } catch (failure) {
      tracker.destroy();
      // After an abort, whatever was thrown counts as the cancel. For an abandoned run `end`
      // writes nothing, but the event is still recorded.
      if (!signal.aborted) {
        return this.fail(run, $t('The AI Highlighter stopped before it was done.'), failure);
      }
      const reason = EAiDetectionState.CANCELED_BY_USER;
      this.end(run, { type: reason });
      this.recordAi('DetectionCanceled', { reason, game, streamId });
    }
  }

  /** Once the detector has answered, the clips come all the same. */
  cancel(streamId: string) {
    this.runs.get(streamId)?.canceller.abort();
  }

  /** The next start finds their streams in progress, and marks them as cancelled. */
  abandonAll() {
    for (const streamId of this.runs.keys()) this.abandon(streamId);
    ProcessTree.killAll();
  }

  /** For a stream that goes: nothing more is written or added for it. */
  abandon(streamId: string) {
    // Both lookups need the entry, so the deletion comes last.
    this.cancel(streamId);
    this.runs.get(streamId)?.abandoner.abort();
    this.runs.delete(streamId);
  }

  /** The detector's clips are made anew. Replays and the user's files couldn't be, so they stay. */
  async restart(path: string, { id, title, game }: StreamInformation) {
    const { highlighter } = this;
    // First, so that the old run can't add clips while they are being removed.
    this.abandon(id);
    highlighter.REMOVE_HIGHLIGHTED_STREAM(id);
    const found = this.views.clips.filter(belongsTo(id)).filter(isAiClip);
    await Promise.all(found.map(clip => highlighter.removeClip(clip.path, id)));
    // Has to happen before the new run, which replaces the milestones with an empty list.
    const milestonesPath = await this.writeMilestones(id).catch(error => {
      console.warn('The detector starts without its milestones:', error);
      return undefined;
    });
    void this.run(path, { id, title, game, milestonesPath }, false);
  }

  async writeMilestones(streamId: string) {
    const last = this.highlighter.streamMilestones;
    if (last?.streamId !== streamId || last.milestones.length === 0) return undefined;
    const folder = join(AiHighlighterUpdater.basepath, 'milestones');
    await mkdir(folder, { recursive: true });
    const path = join(folder, 'milestones.json');
    await replaceFile(path, JSON.stringify(last.milestones));
    return path;
  }

  private async cut(run: Run, highlights: AiHighlight[]) {
    const { stream } = run;
    try {
      const { signal } = run.abandoner;
      const clips = await cutHighlightClips(stream.path, highlights, stream, signal);
      // Else the card would say that the detector has found nothing.
      if (highlights.length > 0 && clips.length === 0 && !signal.aborted) {
        throw new Error(`None of ${highlights.length} clips was cut`);
      }
      // False when the run was abandoned meanwhile. If the stream has a record again, the files
      // are left alone; if it was deleted, those that no clip refers to are removed.
      if (this.end(run, { type: EAiDetectionState.FINISHED }, { highlights })) {
        return void this.highlighter.addAiClips(clips, stream);
      }
      // A later run at the stream cuts into the same files.
      if (this.views.highlightedStreamsDictionary[stream.id]) return;
      const strays = clips.filter(({ path }) => !this.views.clipsDictionary[path]);
      for (const { path } of strays) await this.library.deleteFile(path);
    } catch (failure) {
      this.fail(run, $t('The clips could not be cut from the recording.'), failure);
    }
  }

  private fail(run: Run, reason: string, failure: unknown) {
    console.error('Error in highlight generation:', failure);
    this.end(run, { type: EAiDetectionState.ERROR, reason });
    // A detector that exits with 3 is recorded as 3; a failure without a code, such as the text
    // for a missing detector, as 1.
    this.recordAi('DetectionFailed', {
      reason: EAiDetectionState.ERROR,
      game: run.stream.game,
      error_code: (failure as { code?: unknown } | null)?.code ?? 1,
      streamId: run.stream.id,
    });
  }

  private end(...change: Parameters<Detection['write']>) {
    // The write comes first because it checks the entry. An outdated run mustn't delete it, since
    // it may belong to its successor.
    const hasCounted = this.write(...change);
    if (hasCounted) this.runs.delete(change[0].stream.id);
    return hasCounted;
  }

  /** False for a run that no longer counts. */
  private write(
    run: Run,
    state: Partial<HighlightedStream['state']>,
    others?: Partial<HighlightedStream>,
  ) {
    const stream = this.views.highlightedStreamsDictionary[run.stream.id];
    if (!stream || this.runs.get(stream.id) !== run) return false;
    // Merged over the current record, so a change of type alone keeps the progress: a stream at 80
    // that ends in an error still has 80.
    this.highlighter.updateStream({ ...stream, ...others, state: { ...stream.state, ...state } });
    return true;
  }
}
