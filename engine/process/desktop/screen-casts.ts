import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { Portal, type PortalOptions, PortalRefusal, type SessionEnd } from 'util/desktop/portal';
import { SessionBus } from 'util/desktop/session-bus';
import { Mutex } from 'util/mutex';
import { replaceFile } from 'util/replace-file';
import { makePictureFolder, removeLeftovers } from './picture-folder';

const screensAndWindows = 3;
const CursorMode = { hidden: 1, drawn: 2 } as const;
const untilRevoked = 2;
/** From this version of the portal on. */
const remembers = 4;
/** A source takes what was chosen for it at once. What none has taken by then is given back. */
const graceMs = 10_000;

/** What the desktop shows us, until one of both ends it. */
export interface ScreenCast {
  /** By which the sound and video server knows its pictures. */
  node: number;
  withCursor: boolean;
  end: SessionEnd | null;
  close(): void;
}

function readTokens(file: string): Map<string, string> {
  try {
    return new Map(Object.entries(JSON.parse(readFileSync(file, 'utf8'))));
  } catch {
    // Nothing was chosen yet. What can't be read is chosen again.
    return new Map();
  }
}

/**
 * What users have chosen at their desktop to be captured. The settings of a source hold the choice's id
 * alone. What brings it back without a question stays here: anybody who reads that could see the screen.
 */
export class ScreenCasts {
  private readonly file: string;
  /** By choice. Each is good for one use, and then replaced. */
  private readonly tokens: Map<string, string>;
  /** By choice: not taken yet. */
  private readonly granted = new Map<string, ScreenCast>();
  /** Of all casts so far. */
  private count = 0;
  private bus: Promise<SessionBus> | null = null;
  private isClosed = false;
  private folder: string | null = null;
  /** The desktop may ask its user each time: one question after the other. */
  private readonly turns = new Mutex();

  constructor(userDataFolder: string) {
    this.file = join(userDataFolder, 'screen-choices.json');
    this.tokens = readTokens(this.file);
    removeLeftovers();
  }

  /** Asks the user. Gives the id of the choice, or nothing after a refusal. */
  async choose(withCursor: boolean): Promise<string> {
    const choice = `portal:${randomUUID()}`;
    try {
      const cast = await this.turns.do(() => this.start(choice, withCursor));
      this.granted.set(choice, cast);
      setTimeout(() => this.granted.delete(choice) && cast.close(), graceMs).unref();
      return choice;
    } catch (error) {
      if (error instanceof PortalRefusal) return '';
      throw error;
    }
  }

  /** Rejects when the desktop would have to ask the user again. */
  async resume(choice: string, withCursor: boolean): Promise<ScreenCast> {
    const granted = this.granted.get(choice);
    this.granted.delete(choice);
    if (granted) return granted;
    return this.turns.do(async () => {
      const token = this.tokens.get(choice);
      if (!token) throw new Error('The desktop has to be asked for it');
      return this.start(choice, withCursor, token);
    });
  }

  /**
   * A desktop that sends nothing while nothing moves tells of a change only once. With several casts, any of
   * them may have been told.
   */
  get hearsAllChanges(): boolean {
    return this.count === 1;
  }

  /** For pictures of what is shown. */
  get pictureFolder(): string {
    this.folder ??= makePictureFolder();
    return this.folder;
  }

  async close() {
    this.isClosed = true;
    // Whatever is shown or asked for ends with it.
    (await this.bus?.catch(() => null))?.close();
    await this.turns.synchronize();
    // Something may still be written while it is being removed.
    if (this.folder) await rm(this.folder, { recursive: true, force: true, maxRetries: 10 });
  }

  private async start(choice: string, withCursor: boolean, token?: string): Promise<ScreenCast> {
    const portal = new Portal(await this.openBus(), 'ScreenCast');
    const names = ['version', 'AvailableSourceTypes', 'AvailableCursorModes'];
    const numbers = await Promise.all(names.map(name => portal.property(name)));
    const [version, types, cursorModes] = numbers.map(Number);
    const cursor = withCursor ? CursorMode.drawn : CursorMode.hidden;
    const options: PortalOptions = {
      types: ['u', types & screensAndWindows],
      ...(cursorModes & cursor && { cursor_mode: ['u', cursor] }),
      ...(version >= remembers && { persist_mode: ['u', untilRevoked] }),
      ...(token && { restore_token: ['s', token] }),
    };
    let cast: ScreenCast | null = null;
    const session = await portal.openSession(by => {
      if (cast) cast.end ??= by;
    });
    try {
      if (token) await this.remember(choice, undefined);
      await portal.request('SelectSources', 'o', [session.handle], options);
      const results = await portal.request('Start', 'os', [session.handle, '']);
      const [[node]] = results.streams as [number, unknown][];
      cast = { node, withCursor, end: null, close: session.close };
      this.count++;
      if (results.restore_token) await this.remember(choice, String(results.restore_token));
      return cast;
    } catch (error) {
      session.close();
      throw error;
    }
  }

  private openBus(): Promise<SessionBus> {
    if (this.isClosed) throw new Error('The engine ends');
    this.bus ??= SessionBus.open();
    const forget = () => {
      this.bus = null;
    };
    this.bus.then(bus => bus.closed).then(forget, forget);
    return this.bus;
  }

  private async remember(choice: string, token: string | undefined) {
    if (token) this.tokens.set(choice, token);
    else this.tokens.delete(choice);
    const text = JSON.stringify(Object.fromEntries(this.tokens), null, 2);
    // What is shown now doesn't depend on it.
    await replaceFile(this.file, `${text}\n`, 0o600).catch(error =>
      console.error(`What is captured will have to be chosen again: ${error.message}`),
    );
  }
}
