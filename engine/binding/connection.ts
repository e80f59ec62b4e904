import { randomBytes } from 'node:crypto';
import { fileURLToPath } from 'node:url';
import type { Report } from '../protocol';
import { connectorLossCallback } from './callbacks';
import { EngineProcess } from './engine-process';
import { journal } from './journal';
import { openRecordings } from './open-recordings';
import { failRunningOutputs } from './outputs';
import { abandonWork, takeReport } from './reports';
import { loadSettings } from './settings/calls';
import { userFiles } from './user-files';

/** Results of a start, as the studio explains them. */
const StartResult = { running: 0, failed: -1 } as const;

const startLimitMs = 15_000;

/** A running engine reports its figures every second. */
const silenceLimitSeconds = 20;

/** Before each new start of an engine that keeps ending; one that ran for long starts at once again. */
const pausesMs = [0, 1000, 2000, 5000, 10_000, 30_000];
const longRunMs = 60_000;

/** From a file of the worker's bundle. */
const bundledEntry = () => fileURLToPath(new URL('../engine/main.js', import.meta.url));

export interface PreviewAddress {
  port: number;
  secret: string;
}

/** Keeps an engine process running between `host` and `disconnect`, and the model in it. */
class Connection {
  /** Where pages get the pictures of displays. Another one after each start, none in between. */
  previewAddress: PreviewAddress | null = null;

  private engine: EngineProcess | null = null;
  private userDataFolder: string | null = null;
  private secret = '';
  /** Of the first start. Only an engine that has run is started again. */
  private result: number | null = null;
  private launchedAt = 0;
  private endsInARow = 0;
  private silentSeconds = 0;
  /** The next start, the limit of a start, or the watch over the running engine. */
  private timer: NodeJS.Timeout | undefined;

  /** The process loads while the studio prepares its start. */
  host() {
    if (this.engine) return;
    this.result = null;
    this.launch();
  }

  /** Waits for the engine, and answers how its start went. */
  start(userDataFolder: string): number {
    try {
      userFiles.open(userDataFolder);
    } catch (error) {
      console.error(`The engine can't use its folder: ${error}`);
      return StartResult.failed;
    }
    loadSettings();
    openRecordings.restore();
    this.userDataFolder = userDataFolder;
    const { engine } = this;
    if (!engine) return StartResult.failed;

    this.greet(engine, userDataFolder);
    if (!engine.waitUntil(() => this.result !== null, startLimitMs)) {
      console.error(`The engine did not start within ${startLimitMs / 1000} s`);
      this.result = StartResult.failed;
    }
    if (this.result !== StartResult.running) {
      this.engine = null;
      engine.kill();
    }
    return this.result ?? StartResult.failed;
  }

  /** Settled when the process and all that it started have ended: they use the user's files to the last. */
  async disconnect(): Promise<void> {
    clearTimeout(this.timer);
    const { engine } = this;
    this.engine = null;
    this.previewAddress = null;
    journal.flush();
    journal.disconnect();
    await engine?.end();
  }

  private launch() {
    const engine: EngineProcess = new EngineProcess(
      process.env.TARVO_ENGINE_ENTRY || bundledEntry(),
      // After `disconnect` nobody listens, although the process still ends its outputs.
      report => this.engine === engine && this.take(engine, report),
      reason => this.engine === engine && this.ended(reason),
    );
    this.engine = engine;
    this.launchedAt = performance.now();
    return engine;
  }

  private greet(engine: EngineProcess, userDataFolder: string) {
    this.secret = randomBytes(24).toString('hex');
    const devices = process.env.TARVO_ENGINE_TEST_DEVICES;
    engine.send({
      secret: this.secret,
      userDataFolder,
      ...(devices && { testDevices: JSON.parse(devices) }),
    });
  }

  private take(engine: EngineProcess, report: Report) {
    this.silentSeconds = 0;
    switch (report.report) {
      case 'ready':
        clearTimeout(this.timer);
        this.timer = setInterval(() => this.killIfHung(engine), 1000).unref();
        if (this.result === StartResult.running) connectorLossCallback.report();
        this.result = StartResult.running;
        this.previewAddress = { port: report.previewPort, secret: this.secret };
        journal.connect(changes => engine.send(changes));
        return;
      case 'failed':
        console.error(`The engine could not start: ${report.message}`);
        this.result ??= report.code || StartResult.failed;
        engine.kill();
        return;
      default:
        takeReport(report);
    }
  }

  /** Counts, where a clock would blame the engine for a machine that slept or a worker that was busy. */
  private killIfHung(engine: EngineProcess) {
    if (++this.silentSeconds !== silenceLimitSeconds) return;
    console.error(`The engine has said nothing for ${silenceLimitSeconds} s`);
    engine.kill();
  }

  private ended(reason: string) {
    console.error(`The engine process ended: ${reason}`);
    clearTimeout(this.timer);
    this.engine = null;
    this.previewAddress = null;
    journal.disconnect();
    failRunningOutputs('The media engine ended unexpectedly. It is being started again.');
    abandonWork();
    if (this.result === StartResult.running) this.planRestart();
    else this.result ??= StartResult.failed;
  }

  private planRestart() {
    if (performance.now() - this.launchedAt > longRunMs) this.endsInARow = 0;
    const pause = pausesMs[Math.min(this.endsInARow, pausesMs.length - 1)];
    this.endsInARow++;
    this.timer = setTimeout(() => {
      const engine = this.launch();
      this.greet(engine, this.userDataFolder!);
      this.timer = setTimeout(() => engine.kill(), startLimitMs).unref();
    }, pause).unref();
  }
}

export const connection = new Connection();

export const IPC = {
  /** The channel to the engine is private, so the name that the run has for it isn't needed. */
  host(_channelName?: string) {
    connection.host();
  },

  disconnect() {
    return connection.disconnect();
  },
};
