/*
 * Keeps one small JSON file in the user-data folder up to date with the stage that the run has
 * reached. At start the stage left by the last run is read and then replaced by `starting`; any
 * code but `clean_exit` is reported as a crash. Later stages follow the streaming status until
 * shutdown begins. `noteStart` must come before the other writes, since it fills the state that
 * they change.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Subscription } from 'rxjs';
import { Inject, Service } from 'services/core';
import type { StreamingService } from 'services/streaming';
import type { UsageStatisticsService } from 'services/usage-statistics';
import { getStartRecord } from 'shell/client/ipc';
import { getEnvironment } from 'util/build-mode';
import { fileWrites } from 'util/file-writes';
import { isRecord } from 'util/records';
import writeFileAtomic from 'write-file-atomic';

/** How far the studio had come when it last wrote it down. */
export enum EAppState {
  Starting = 'starting',
  Idle = 'idle',
  StreamStarting = 'stream_starting',
  StreamEnding = 'stream_ending',
  Streaming = 'streaming',
  StreamReconnecting = 'stream_reconnecting',
  Closing = 'closing',
  /**
   * The one value that counts as a good end. The next start compares the file with it, so a new
   * spelling would make the last clean exit look like a crash.
   */
  CleanExit = 'clean_exit',
}

interface ExitState {
  code: string;
  version?: string;
  detected: string;
}

const codes = {
  starting: EAppState.StreamStarting,
  reconnecting: EAppState.StreamReconnecting,
  live: EAppState.Streaming,
  ending: EAppState.StreamEnding,
  offline: EAppState.Idle,
};

/** Keeps a file that tells the next start how this run has ended. */
export class CrashReporterService extends Service {
  @Inject() private usageStatisticsService!: UsageStatisticsService;
  @Inject() private streamingService!: StreamingService;

  private lastRun: ExitState | undefined;
  private appState!: ExitState;
  private streamingStates: Subscription | undefined;

  /** Ahead of all loading, and at once: from here on an end without a word counts as a crash. */
  noteStart(): ExitState {
    // A second read would find this run's own `starting` and report it as a crash, so the first
    // answer is kept.
    if (this.lastRun) return this.lastRun;
    this.lastRun = this.readState();
    const { TARVO_VERSION: version } = getEnvironment();
    // Spreading the old state first keeps members that others wrote, such as `by`, while code,
    // version and detected become this run's.
    this.appState = { ...this.lastRun, code: EAppState.Starting, version, detected: '' };
    try {
      // Written synchronously, not through the queue, so that a crash right afterwards still finds
      // the mark on disk. A failure is logged and the start goes on.
      writeFileAtomic.sync(this.path, JSON.stringify(this.appState));
    } catch (error) {
      console.error('Error writing app state file', error);
    }
    return this.lastRun;
  }

  /** Reports how the last run has ended. */
  beginStartup() {
    const lastRun = this.noteStart();
    const sysInfo = this.usageStatisticsService.getSysInfo();
    this.usageStatisticsService.recordAnalyticsEvent('AppStart', { exitState: lastRun, sysInfo });
    if (lastRun.code !== EAppState.CleanExit) {
      void this.usageStatisticsService.recordEvent('crash', { crashType: lastRun });
    }
  }

  endStartup() {
    this.writeState(EAppState.Idle);
    this.streamingStates = this.streamingService.streamingStatusChange.subscribe(status =>
      this.writeState(codes[status]),
    );
  }

  beginShutdown() {
    // Must come first: a later `offline` would otherwise write `idle` over `closing`.
    this.streamingStates?.unsubscribe();
    this.writeState(EAppState.Closing);
  }

  /** Settled once the file says so. */
  endShutdown(): Promise<void> {
    this.writeState(EAppState.CleanExit);
    return fileWrites.flush();
  }

  private get path() {
    return join(getStartRecord().paths.userData, 'appState');
  }

  private readState(): ExitState {
    const clean = {
      code: EAppState.CleanExit,
      version: getEnvironment().TARVO_VERSION,
      detected: '',
    };
    let text: string;
    try {
      text = readFileSync(this.path, 'utf8');
    } catch (error) {
      const isFirstRun = (error as NodeJS.ErrnoException).code === 'ENOENT';
      if (!isFirstRun) console.error('Error loading app state file', error);
      return clean;
    }
    try {
      const state: unknown = JSON.parse(text);
      // A record without a code gets an empty one and so counts as a crash; a missing version
      // becomes the running one.
      if (isRecord(state)) return { ...clean, code: '', ...state };
    } catch {
      // Other versions wrote the code alone.
    }
    // Text that is no JSON record becomes the code itself: a bare `clean_exit` is a clean end, an
    // empty file a crash.
    return { ...clean, code: text };
  }

  private writeState(code: EAppState) {
    this.appState.code = code;
    fileWrites.write(this.path, JSON.stringify(this.appState));
  }
}
