import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { inspect } from 'node:util';
import { getCrashUploadAddress, getWholeAddress } from 'services/hosts/addresses';
import { getBuildId } from 'services/utils/build-id';
import { type ErrorReport, isReportingOn, type ReportContext } from 'shell/client/error-reports';
import type { StartRecord } from 'shell/client/ipc';
import { dumpFolderOf } from 'util/browser-pipe';
import { isDevelopment } from 'util/build-mode';
import { fileWrites } from 'util/file-writes';
import { describeFailure } from 'util/requests';
import type { Log } from '../log';
import type { ReportClient } from './client';
import { collectDumps, postDump, type RunRecord } from './crash-dumps';

/** How long the end of the studio waits for reports that are on their way. */
const flushLimit = 2000;

const mapTexts = <T>(value: T, change: (text: string) => string): T =>
  JSON.parse(JSON.stringify(value), (_, part) => (typeof part === 'string' ? change(part) : part));

/**
 * Tells the maker of errors and crashes, for all processes: only here are all secrets known.
 * Without an address nothing is loaded or sent.
 */
export class ErrorReports {
  private readonly startTime = Date.now();
  private readonly version = process.env.TARVO_VERSION ?? '';
  private context: ReportContext = {};
  private client?: Promise<ReportClient | null>;
  private buildId?: string;
  /** Until the record of the last run has been read, it must not be overwritten. */
  private keepsRecord = false;

  constructor(
    private readonly folders: Pick<StartRecord['paths'], 'app' | 'userData'>,
    private readonly log: Pick<Log, 'filter' | 'write'>,
  ) {}

  setContext(context: ReportContext) {
    this.context = context;
    if (this.keepsRecord) this.writeRecord();
  }

  /** Of a window or the worker. */
  report(report: ErrorReport) {
    this.buildId ??= getBuildId(this.folders.app);
    void this.send(report, `${this.version}-${this.buildId}`);
  }

  reportOwn(error: unknown) {
    const subject =
      error instanceof Error
        ? { name: error.name, message: error.message, stack: error.stack }
        : inspect(error);
    void this.send({ subject, tags: { windowId: 'main-process' }, extra: {} }, this.version);
  }

  async flush() {
    await Promise.all([(await this.client)?.flush(flushLimit), fileWrites.flush()]);
  }

  /** Those that the browsers have left in earlier runs. */
  async uploadDumps() {
    const { userData } = this.folders;
    const collect = (profile: string) =>
      collectDumps(dumpFolderOf(join(userData, profile)), this.startTime);
    try {
      // Those of the web pages in scenes are only kept few: the pages aren't the maker's.
      const [dumps] = await Promise.all([collect('browser'), collect('page-sources')]);
      const address = isDevelopment() ? '' : getCrashUploadAddress();
      if (!address) return;
      const lastRun = await this.readRecord();
      this.keepsRecord = true;
      this.writeRecord();
      for (const dump of dumps) await postDump(address, dump, lastRun);
    } catch (failure) {
      this.warn('Crash dumps were not sent', failure);
    }
  }

  private async send(report: ErrorReport, release: string) {
    if (!isReportingOn()) return;
    const { context } = this;
    this.client ??= this.loadClient();
    const client = await this.client;
    client?.report(
      mapTexts(report, text => this.log.filter.apply(text)),
      release,
      context,
    );
  }

  private async loadClient() {
    try {
      const dsn = getWholeAddress('errorReportDsn');
      return dsn ? new (await import('./client')).ReportClient(dsn) : null;
    } catch (failure) {
      this.warn('Errors are not reported', failure);
      return null;
    }
  }

  private get recordFile() {
    return join(this.folders.userData, 'crash-context.json');
  }

  private async readRecord(): Promise<RunRecord> {
    const record = await readFile(this.recordFile, 'utf8')
      .then(JSON.parse)
      .catch(() => null);
    return { release: this.version, ...record };
  }

  private writeRecord() {
    fileWrites.write(this.recordFile, JSON.stringify({ ...this.context, release: this.version }));
  }

  private warn(what: string, failure: unknown) {
    this.log.write('warn', 'main-process', `${what}: ${describeFailure(failure)}`);
  }
}
