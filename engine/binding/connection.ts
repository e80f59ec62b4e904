import { randomBytes } from 'node:crypto';
import { fileURLToPath } from 'node:url';
import { startPatience } from 'util/patience';
import { systemTime } from 'util/system-time';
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

/** A laptop that starts forty programs at once takes its time, and the studio ends without its engine. */
const startLimitMs = 60_000;

/** A running engine reports its figures every second. */
const silenceLimitMs = 20_000;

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
  private nextStart: NodeJS.Timeout | undefined;
  /** With an engine that starts again, or runs. */
  private patience: ReturnType<typeof startPatience> | undefined;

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
    this.stopWaiting();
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
    this.patience?.refresh();
    switch (report.report) {
      case 'ready':
        this.stopWaiting();
        this.patience = startPatience(silenceLimitMs, () => {
          console.error(`The engine has said nothing for ${silenceLimitMs / 1000} s`);
          engine.kill();
        });
        if (this.result === StartResult.running) connectorLossCallback.report();
        this.result = StartResult.running;
        this.previewAddress = { port: report.previewPort, secret: this.secret };
        journal.connect(changes => engine.send({ changes, madeAt: systemTime() }));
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

  private stopWaiting() {
    clearTimeout(this.nextStart);
    this.patience?.end();
  }

  private ended(reason: string) {
    console.error(`The engine process ended: ${reason}`);
    this.stopWaiting();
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
    this.nextStart = setTimeout(() => {
      const engine = this.launch();
      this.greet(engine, this.userDataFolder!);
      this.patience = startPatience(startLimitMs, () => engine.kill());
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
