import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir, symlink } from 'node:fs/promises';
import { join } from 'node:path';
import type { BrowserPage } from 'util/browser-pipe';
import { BrowserPipe } from 'util/browser-pipe';
import { setPreferences } from 'util/browser-preferences';
import { giveWay } from '../priority';
import { watchDrawing } from './drawing-watch';
import { capturePreferences, PageSounds } from './page-sounds';

/** By them the browser opens the user's mail program for any page, also for one that nobody clicks on. */
const openers = ['xdg-email', 'xdg-open'];

/** Gives a folder in which they do nothing. Once it is there, a full disk keeps no page from its viewers. */
async function makeIdleOpeners(parent: string) {
  const folder = join(parent, 'idle-openers');
  await mkdir(folder, { recursive: true });
  for (const path of openers.map(name => join(folder, name)))
    if (!existsSync(path)) await symlink('/bin/true', path);
  return folder;
}

interface RunningBrowser {
  pipe: BrowserPipe;
  sounds: PageSounds;
}

/** The headless browser of all web pages in scenes. It starts with the first of them. */
export class PageBrowser {
  private running: Promise<RunningBrowser> | null = null;

  constructor(private readonly profileFolder: string) {}

  get(): Promise<RunningBrowser> {
    if (!this.running) {
      this.running = this.start();
      this.running.catch(() => this.forget());
    }
    return this.running;
  }

  /**
   * In a window of its own: hidden tabs would draw along with the others of theirs. Minimized, it draws
   * no frame of itself, but the page as long as that is watched. It is small, since size makes it slow
   * to open, but a page without any can't be recorded.
   */
  async openPage(): Promise<BrowserPage> {
    const { pipe } = await this.get();
    const { targetId } = await pipe.send('Target.createTarget', {
      url: 'about:blank',
      ...{ newWindow: true, windowState: 'minimized', width: 100, height: 100 },
    });
    return await pipe.attach(targetId);
  }

  async close() {
    const running = await this.running?.catch(() => null);
    await running?.pipe.close();
  }

  /** The next page starts it anew. */
  private forget() {
    this.running = null;
  }

  private async start(): Promise<RunningBrowser> {
    await setPreferences(join(this.profileFolder, 'Default'), capturePreferences);
    const idleOpeners = await makeIdleOpeners(this.profileFolder);
    // Whoever bears this title can be recorded without a question: no page may guess it.
    const captureTitle = `capture ${randomUUID()}`;
    const pipe = new BrowserPipe({
      profileFolder: this.profileFolder,
      flags: [
        '--headless=new',
        '--hide-scrollbars',
        // Each picture is read back anyway. WebGL still works.
        '--disable-gpu-compositing',
        `--auto-select-tab-capture-source-by-title=${captureTitle}`,
        // For a media server on this machine, as the stand-in's is.
        ...(process.env.TARVO_LOCAL_MEDIA_SERVER ? ['--allow-loopback-in-peer-connection'] : []),
        'about:blank',
      ],
      environment: {
        ...process.env,
        PATH: `${idleOpeners}:${process.env.PATH}`,
        // To record a page it would look through the windows there, and end when one closes meanwhile.
        DISPLAY: undefined,
      },
    });
    if (pipe.process.pid) giveWay(pipe.process.pid);
    pipe.ended.then(() => this.forget());
    // Ours begin blank. What a page opens would go on unseen, with its sound.
    pipe.on('Target.targetCreated', ({ targetInfo: { type, url, openerId, targetId } }) => {
      const isOurs = url === 'about:blank' && !openerId;
      if (type === 'page' && !isOurs) pipe.send('Target.closeTarget', { targetId }).catch(() => {});
    });
    await pipe.send('Target.setDiscoverTargets', { discover: true });
    await pipe.send('Browser.setDownloadBehavior', { behavior: 'deny' });
    const { targetInfos } = await pipe.send('Target.getTargets');
    const blank = targetInfos.find(({ type }) => type === 'page');
    if (blank) watchDrawing(pipe, await pipe.attach(blank.targetId));
    return { pipe, sounds: new PageSounds(pipe, captureTitle) };
  }
}
