import { readFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { lookup } from 'mime-types';
import type { BrowserPage } from 'util/browser-pipe';
import {
  EResponseResultProcessing,
  type GuestCallback,
  type GuestInfo,
  type GuestResponse,
  pack,
  tooManyCalls,
} from '../client/guest-messages';
import { CallBudget } from './call-budget';
import { apiScript, receiver, requestBinding, restrictionsScript } from './guest-script';

type TellHost = (request: string) => void;

/** In characters. What a call brings may go into the state of every window, and into a collection. */
const longestCall = 1_000_000;

/** The page may be gone, or show another document. */
const ignore = () => {};

/**
 * Carries messages between a page and the host of its API. Who speaks and who listens is what the
 * browser says of the top document, never what a message says.
 */
export class GuestBridge {
  /** Settled when the next document will get the API that was exposed last. */
  ready: Promise<unknown>;

  private exposed?: { origins: string[]; tellHost: TellHost; script: string };
  /** The top document, while it is one that may use the API. */
  private document?: { id: number; uniqueId: string; tellHost: TellHost };

  private readonly calls = new CallBudget();
  private readonly events = new CallBudget();
  private isFlooded = false;

  constructor(
    private readonly page: BrowserPage,
    private readonly onFlood: () => void,
  ) {
    page.on('Runtime.executionContextCreated', ({ context: { id, uniqueId, origin, auxData } }) => {
      if (!auxData?.isDefault || auxData.frameId !== page.targetId) return;
      const { exposed } = this;
      this.document = exposed?.origins.includes(origin)
        ? { id, uniqueId, tellHost: exposed.tellHost }
        : undefined;
    });
    // Another process gives the same numbers anew.
    page.on('Runtime.executionContextsCleared', () => {
      this.document = undefined;
    });
    page.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      if (name !== requestBinding) return;
      // Also what nobody hears has cost the time of this process.
      const verdict = this.spend(this.calls, payload.length);
      if (executionContextId !== this.document?.id) return;
      if (verdict === 'flood') return;
      if (payload.length > longestCall) this.refuse(payload, 'The call is too large.');
      else if (verdict === 'refused') this.refuse(payload, tooManyCalls);
      else this.document.tellHost(payload);
    });
    this.ready = Promise.all([
      page.send('Runtime.addBinding', { name: requestBinding }),
      page.send('Page.addScriptToEvaluateOnNewDocument', { source: restrictionsScript }),
    ]).catch(ignore);
  }

  expose(info: GuestInfo, tellHost: TellHost) {
    const { page } = this;
    const replace = async () => {
      const identifier = this.exposed?.script;
      if (identifier) await page.send('Page.removeScriptToEvaluateOnNewDocument', { identifier });
      const source = apiScript(info);
      const added = await page.send('Page.addScriptToEvaluateOnNewDocument', { source });
      this.exposed = { origins: info.origins, tellHost, script: added.identifier };
    };
    this.ready = this.ready.then(replace).catch(ignore);
  }

  /** Lines of its console, errors, frames: each passes the browser and this process, which serve every window. */
  countEvent(name: string, bytes: number) {
    // Calls have their own budget, and the news of the network are many for any page.
    if (name !== 'Runtime.bindingCalled' && !name.startsWith('Network.')) {
      this.spend(this.events, bytes);
    }
  }

  callBack(callback: GuestCallback) {
    this.deliver('guestApiCallback', callback);
  }

  async respond(response: GuestResponse) {
    const isFile = response.resultProcessing === EResponseResultProcessing.File;
    const contents = isFile ? await readResult(response.result) : {};
    this.deliver('guestApiResponse', { ...response, ...contents });
  }

  private spend(budget: CallBudget, characters: number) {
    if (this.isFlooded) return 'flood';
    const verdict = budget.spend(characters);
    this.isFlooded = verdict === 'flood';
    if (this.isFlooded) this.onFlood();
    return verdict;
  }

  private refuse(request: string, reason: string) {
    const id = /^\{"id":"([\d-]+)"/.exec(request)?.[1];
    const result = pack(reason);
    if (id) this.deliver('guestApiResponse', { id, error: true, result });
  }

  private deliver(channel: string, message: object) {
    if (!this.document) return;
    this.page
      .send('Runtime.callFunctionOn', {
        uniqueContextId: this.document.uniqueId,
        functionDeclaration: `(channel, message) => ${receiver}(channel, message)`,
        arguments: [{ value: channel }, { value: message }],
      })
      .catch(ignore);
  }
}

async function readResult(path: string) {
  const name = basename(path);
  try {
    // A Buffer would first be turned into a list of numbers.
    const bytes = new Uint8Array(await readFile(path));
    return { result: pack(bytes), file: { name, type: lookup(name) || '' } };
  } catch (failure) {
    return { error: true, result: pack((failure as Error).message) };
  }
}
