import { isObservable, type Observable, Subscription } from 'rxjs';
import { isRecord } from 'util/records';
import {
  EResponseResultProcessing,
  type GuestCallback,
  type GuestInfo,
  type GuestResponse,
  type GuestSchema,
  pack,
  unpack,
} from './guest-messages';
import { getIpc } from './ipc';

export { EResponseResultProcessing };

type Endpoint = ((...args: never[]) => unknown) | Observable<unknown>;

/** The arguments are whatever the page has sent: each function checks its own. */
export interface GuestApi {
  [key: string]: Endpoint | GuestApi;
}

interface GuestRequest {
  id: string;
  methodPath: string[];
  args: unknown[];
}

/** As a result, it gives the page the file's contents. */
export class FileReturnWrapper {
  constructor(readonly filePath: string) {}
}

/** Lets an embedded page with `enableGuestApi` call functions of ours, as `quillmarchOBS`. */
export class GuestApiHandler {
  /** Holds for the documents that the page loads from now on, if they are of one of the origins. */
  exposeApi(targetWebContentsId: string, api: GuestApi, origins: string[]) {
    const ipc = getIpc();
    const exposure = new Exposure(targetWebContentsId, api);
    const ipcChannel = `guestApiRequest-${crypto.randomUUID()}`;
    exposure.life.add(ipc.on(ipcChannel, (text: string) => void exposure.handle(text)));
    exposure.life.add(
      ipc.on(`embedded-destroyed ${targetWebContentsId}`, () => exposure.life.unsubscribe()),
    );
    ipc.send('guestApi-setInfo', {
      webContentsId: targetWebContentsId,
      schema: schemaOf(api),
      ipcChannel,
      origins,
    } satisfies GuestInfo);
  }
}

const mostSubscriptions = 100;

class Exposure {
  /** Ends with the guest. */
  readonly life = new Subscription();
  private readonly subscriptions: Subscription[] = [];

  constructor(
    private readonly guestId: string,
    private readonly api: GuestApi,
  ) {}

  async handle(text: string) {
    const request = readRequest(text);
    if (!request) return;
    const { id, methodPath } = request;
    const args = request.args.map(arg => this.asCallback(id, arg) ?? arg);
    const endpoint = findEndpoint(this.api, methodPath);
    const { None, File } = EResponseResultProcessing;
    const respond = (error: boolean, result: string, resultProcessing = None) =>
      this.send('guestApiResponse', { id, error, result, resultProcessing });

    if (!endpoint) {
      respond(true, pack(`Error: The function ${methodPath.join('.')} does not exist!`));
    } else if (isObservable(endpoint)) {
      const observer = this.asCallback(id, request.args[0]);
      if (observer) this.keep(endpoint.subscribe(observer));
    } else {
      try {
        const result = await endpoint(...(args as never[]));
        if (result instanceof FileReturnWrapper) respond(false, result.filePath, File);
        else respond(false, pack(result));
      } catch (failure) {
        respond(true, pack(failure instanceof Error ? failure.message : failure));
      }
    }
  }

  /** The oldest give way: most likely they are those of documents that are gone. */
  private keep(subscription: Subscription) {
    this.life.add(subscription);
    if (this.subscriptions.push(subscription) > mostSubscriptions) {
      this.subscriptions.shift()!.unsubscribe();
    }
  }

  private asCallback(requestId: string, marker: unknown) {
    if (!isRecord(marker) || !marker.__guestApiCallback) return;
    const callbackId = marker.id;
    if (typeof callbackId !== 'string') return;
    return (...args: unknown[]) =>
      this.send('guestApiCallback', { requestId, callbackId, args: pack(args) });
  }

  private send(channel: string, message: GuestResponse | GuestCallback) {
    if (!this.life.closed) getIpc().send(channel, this.guestId, message);
  }
}

/** A page can send any text. */
function readRequest(text: string): GuestRequest | undefined {
  try {
    const { id, methodPath, args } = unpack(text) as GuestRequest;
    const isPath = Array.isArray(methodPath) && methodPath.every(key => typeof key === 'string');
    if (typeof id === 'string' && isPath && Array.isArray(args)) return { id, methodPath, args };
  } catch {}
}

const isEndpoint = (node: Endpoint | GuestApi): node is Endpoint =>
  typeof node === 'function' || isObservable(node);

function findEndpoint(api: GuestApi, path: string[]): Endpoint | undefined {
  let node: Endpoint | GuestApi = api;
  for (const key of path) {
    if (isEndpoint(node) || !Object.prototype.propertyIsEnumerable.call(node, key)) return;
    node = node[key];
  }
  return isEndpoint(node) ? node : undefined;
}

const schemaOf = (api: GuestApi): GuestSchema =>
  Object.fromEntries(
    Object.entries(api).map(([key, node]) => [key, isEndpoint(node) || schemaOf(node)]),
  );
