import type { ChildProcess } from 'node:child_process';
import { Service } from 'services/core';
import { Mutex } from 'util/mutex';
import { stopProgram } from 'util/programs';
import { AvatarUpdater } from './avatar-updater';
import type { OutputHandler, ProgressCallback } from './updater';
import { VisionUpdater } from './vision-updater';

/** At most one process of a program. Starts and stops take turns. */
class ProgramSlot {
  #process: ChildProcess | undefined;
  readonly #turns = new Mutex();

  constructor(private readonly signal: NodeJS.Signals) {}

  /** Without `start` it stays empty. */
  replace(start?: () => ChildProcess) {
    return this.#turns.do(async () => {
      if (this.#process) await stopProgram(this.#process, this.signal);
      this.#process = start?.();
    });
  }
}

/** Keeps the helper programs that draw an avatar and watch the game up to date, and runs them. */
export class StreamAvatarService extends Service {
  private avatarUpdater!: AvatarUpdater;
  private visionUpdater!: VisionUpdater;
  readonly #avatar = new ProgramSlot('SIGKILL');
  readonly #vision = new ProgramSlot('SIGTERM');

  override init() {
    this.avatarUpdater = new AvatarUpdater();
    this.visionUpdater = new VisionUpdater();
  }

  isAvatarUpdateAvailable() {
    return this.avatarUpdater.isNewVersionAvailable();
  }

  updateAvatar(onProgress?: ProgressCallback, onOutput?: OutputHandler) {
    return this.avatarUpdater.update(onProgress, onOutput);
  }

  isVisionUpdateAvailable() {
    return this.visionUpdater.isNewVersionAvailable();
  }

  updateVision(onProgress?: ProgressCallback, onOutput?: OutputHandler) {
    return this.visionUpdater.update(onProgress, onOutput);
  }

  startAvatarProcess(renderOffscreen?: boolean, onOutput?: OutputHandler) {
    return this.#avatar.replace(() =>
      this.readOutput(this.avatarUpdater.startAvatarProcess(renderOffscreen), onOutput),
    );
  }

  stopAvatarProcess() {
    return this.#avatar.replace();
  }

  startVisionProcess(onOutput?: OutputHandler, port?: number) {
    return this.#vision.replace(() =>
      this.readOutput(this.visionUpdater.startVisionProcess(port), onOutput),
    );
  }

  stopVisionProcess() {
    return this.#vision.replace();
  }

  attachOutputHandler(program: ChildProcess, onOutput?: OutputHandler) {
    // Another program can send anything in its place.
    if (typeof onOutput !== 'function') return undefined;
    for (const stream of ['stdout', 'stderr'] as const) {
      program[stream]?.setEncoding('utf8').on('data', text => onOutput(stream, text));
    }
    return program;
  }

  /** Also without a handler: a full pipe would stop the program. */
  private readOutput(program: ChildProcess, onOutput?: OutputHandler) {
    this.attachOutputHandler(program, onOutput);
    program.stdout?.resume();
    program.stderr?.resume();
    return program;
  }
}
