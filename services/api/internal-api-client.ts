import { isObservable, Subject } from 'rxjs';
import {
  executesInCurrentWindow,
  getResource,
  getStore,
  isHelper,
  type Service,
  setWorkerCaller,
} from 'services/core';
import type { StateReceiver } from 'services/core/replication';
import { registeredClasses } from 'services/realm/realm-object';
import { getIpc, getStartRecord } from 'shell/client/ipc';
import { getEnvironment, isDevelopment } from 'util/build-mode';
import {
  type EventRecord,
  isReference,
  type JsonRpcRequestOptions,
  type JsonRpcResponse,
  type JsonrpcService,
} from './jsonrpc';
import { replaceDeep } from './references';

interface Pending {
  resolve(value: unknown): void;
  reject(reason: unknown): void;
}

type CallMode = 'blocking' | 'action' | 'action with answer';

type RequestHandler = (...args: unknown[]) => unknown;

const describeCall = (resource: string, method: string) => `${resource}.${method}`;

/** The window stands still until the worker has answered. */
function warnOfBlockingCall(name: string) {
  const warning = `Calling synchronous service method from renderer process: ${name} - Consider calling as an action instead`;
  // An error brings the way here into the log.
  console.warn(getEnvironment().TARVO_TRACE_SYNC_IPC ? new Error(warning) : warning);
}

/** Makes a window's services stand for the worker's: state is read here, methods run there. */
export class InternalApiClient {
  private pendingPromises = new Map<string, Pending>();
  private pendingAnswers = new Map<string, Pending>();
  private streams = new Map<string, Subject<unknown>>();

  constructor(
    private isRegistered: (serviceName: string) => boolean,
    private jsonrpc: JsonrpcService,
    private receiver: StateReceiver,
  ) {
    const ipc = getIpc();
    ipc.on('services-response-async', (response: JsonRpcResponse) => this.onAnswer(response));
    ipc.on('services-message', (message: { result?: EventRecord }) => this.onEvent(message.result));
    setWorkerCaller((target, method, args) =>
      this.getRequestHandler(target, method, 'blocking')(...args),
    );
    getStore().commitInWorker = record =>
      this.callBlocking('InternalApiService', 'commitMutation', [record]);
  }

  applyIpcProxy<T extends Service>(service: T, mode: CallMode = 'blocking'): T {
    if (!this.isRegistered(service.serviceName)) return service;
    return new Proxy(service, {
      get: (target, key) => {
        if (key === 'actions') return this.applyIpcProxy(target, 'action');
        if (key === 'return' && mode === 'action') {
          return this.applyIpcProxy(target, 'action with answer');
        }
        const value = Reflect.get(target, key);
        if (!value || typeof key === 'symbol' || key === 'constructor') return value;
        if (typeof value === 'function') {
          return executesInCurrentWindow(value)
            ? value.bind(target)
            : this.getRequestHandler(target, key, mode);
        }
        return isObservable(value) ? this.openStream(target.serviceName, key) : value;
      },
    });
  }

  getRequestHandler(target: object, method: string, mode: CallMode): RequestHandler {
    const resource = isHelper(target) ? target._resourceId : (target as Service).serviceName;
    return (...args) => {
      const sendable = replaceDeep(args, part =>
        isHelper(part) ? { _type: 'HELPER', resourceId: part._resourceId } : undefined,
      ) as unknown[];
      if (mode === 'blocking') return this.callBlocking(resource, method, sendable);
      if (mode === 'action') {
        this.send(resource, method, { noReturn: true }, sendable);
        return undefined;
      }
      return new Promise((resolve, reject) => {
        const id = this.send(resource, method, {}, sendable);
        this.pendingAnswers.set(id, { resolve, reject });
      });
    };
  }

  /** Puts the objects that references stand for in their places. */
  handleResult(result: unknown): unknown {
    if (isReference(result) && result._type === 'SUBSCRIPTION') {
      if (result.emitter === 'STREAM') return this.getStream(result.resourceId);
      return new Promise((resolve, reject) => {
        this.pendingPromises.set(result.resourceId, { resolve, reject });
      });
    }
    return replaceDeep(result, part => {
      if (!isReference(part)) return undefined;
      if (part._type === 'HELPER' || part._type === 'SERVICE') return getResource(part.resourceId);
      if (part._type !== 'REALM_OBJECT') return undefined;
      const owner = registeredClasses.get(part.realmType)?.owner;
      return (owner as unknown as { fromId(id: string): object } | undefined)?.fromId(
        part.resourceId,
      );
    });
  }

  private callBlocking(resource: string, method: string, args: unknown[]): unknown {
    const name = describeCall(resource, method);
    const start = performance.now();
    if (isDevelopment()) warnOfBlockingCall(name);
    const options = {
      compactMode: true,
      windowId: getStartRecord().windowId,
      appliedChange: this.receiver.number,
    };
    const request = this.jsonrpc.createRequestWithOptions(resource, method, options, ...args);
    const response = getIpc().sendSync<JsonRpcResponse>('services-request', request);

    const duration = performance.now() - start;
    if (isDevelopment() && duration > 50) {
      console.warn(`Synchronous method ${name} took ${duration.toFixed(2)}ms to execute`);
    }
    if (response.error) {
      throw new Error('IPC request failed: check the errors in the worker window');
    }
    // First the changes, so that objects of the result find their state.
    if (response.changes) this.receiver.apply(response.changes);
    return this.handleResult(response.result);
  }

  private send(
    resource: string,
    method: string,
    options: JsonRpcRequestOptions,
    args: unknown[],
  ): string {
    const request = this.jsonrpc.createRequestWithOptions(
      resource,
      method,
      { compactMode: true, ...options },
      ...args,
    );
    try {
      getIpc().send('services-request-async', request);
    } catch (error) {
      console.error('Failed to send async services request', error, request);
      throw error;
    }
    return request.id as string;
  }

  private openStream(serviceName: string, member: string) {
    const resourceId = describeCall(serviceName, member);
    const known = this.streams.get(resourceId);
    if (known) return known;
    this.send(serviceName, member, { noReturn: true }, []);
    return this.getStream(resourceId);
  }

  private getStream(resourceId: string): Subject<unknown> {
    const stream = this.streams.get(resourceId) ?? new Subject<unknown>();
    this.streams.set(resourceId, stream);
    return stream;
  }

  private onAnswer(response: JsonRpcResponse) {
    const id = String(response.id);
    const pending = this.pendingAnswers.get(id);
    if (!pending) return;
    this.pendingAnswers.delete(id);
    if (response.error) pending.reject(response.error);
    else pending.resolve(this.handleResult(response.result));
  }

  private onEvent(event: EventRecord | undefined) {
    if (event?._type !== 'EVENT') return;
    if (event.emitter === 'STREAM') {
      this.streams.get(event.resourceId)?.next(event.data);
      return;
    }
    const pending = this.pendingPromises.get(event.resourceId);
    if (!pending) return;
    this.pendingPromises.delete(event.resourceId);
    if (event.isRejected) pending.reject(event.data);
    else pending.resolve(event.data);
  }
}
