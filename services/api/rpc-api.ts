/*
 * Turns a JSON-RPC request into a property read or method call on a named resource, and the result
 * into something that can be sent as JSON. A request passes from `executeServiceRequest` through
 * the lookup of resource and member to `serializePayload`, which answers with plain data or with
 * references to live objects. Streams and promises are answered at once with a subscription
 * reference, and their values follow through `serviceEvent` under the same id. Subclasses decide
 * through `getResource` which objects can be reached.
 */
import { isObservable, Subject, type Subscription } from 'rxjs';
import { Inject, isHelper, Service } from 'services/core';
import { getStateSender } from 'services/core/replication';
import { unpackArguments } from 'services/core/sent-arguments';
import { RealmObject } from 'services/realm';
import { hasJson } from 'util/requests';
import { v4 as uuid } from 'uuid';
import {
  type EventRecord,
  isReference,
  JsonRpcErrorCode,
  type JsonRpcRequest,
  type JsonRpcResponse,
  type JsonrpcService,
} from './jsonrpc';
import { isWalkable, replaceDeep } from './references';

export type Resource = Record<string, unknown>;

/**
 * Anything can be thrown, so what is no Error is turned into text as it is.
 */
const describeError = (error: unknown) =>
  error instanceof Error ? `${error.message} ${error.stack}` : String(error);

/** What a promise's outcome becomes so that it can be sent. */
async function toSendable(value: unknown): Promise<unknown> {
  // A Response keeps its data behind getters and a body stream, so JSON would show none of it. A
  // body that can't be read becomes the text of the error, and the event is still sent.
  if (value instanceof Response) {
    const body = await (hasJson(value)
      ? value.json().catch((error: Error) => String(error))
      : value.text().catch((error: Error) => String(error)));
    return { url: value.url, status: value.status, body };
  }
  // The message and stack of an Error aren't enumerable; written as JSON it would usually be just
  // `{}`.
  if (value instanceof Error) {
    return { error: `${value.name}: ${value.message}`, stack: value.stack };
  }
  return value;
}

/** The kind of every member of a resource, own and inherited. */
export function describeMembers(resource: Resource): Record<string, string> {
  const scheme: Record<string, string> = {};
  for (
    let owner: object = resource;
    owner && owner !== Object.prototype;
    owner = Object.getPrototypeOf(owner)
  ) {
    // The walk starts at the object itself and ends before `Object.prototype`, which keeps the
    // members every object has out of the result. The value is read through the resource, so
    // getters run with the right `this`.
    for (const name of Object.getOwnPropertyNames(owner)) scheme[name] ??= typeof resource[name];
  }
  return scheme;
}

/** Carries out requests that name a resource, a member and arguments. */
export abstract class RpcApi extends Service {
  /** Every event of promises and streams that earlier results stand for. */
  serviceEvent = new Subject<ReturnType<JsonrpcService['createEvent']>>();

  @Inject() protected jsonrpcService!: JsonrpcService;

  /** One for each stream that was ever asked for, by the id of its reference. */
  readonly subscriptions = new Map<string, Subscription>();

  /**
   * Collects the errors of the request in progress. Code that runs within it can add one without
   * throwing, as `getResourceScheme` does: it returns null, yet the caller gets an error response.
   */
  private errors: unknown[] = [];

  abstract getResource(resourceId: string): unknown;

  /** Never throws. */
  executeServiceRequest(request: JsonRpcRequest): JsonRpcResponse {
    this.errors = [];
    let response: JsonRpcResponse | null = null;
    try {
      response = this.handleServiceRequest(request);
    } catch (error) {
      this.errors.push(error);
    }
    // One noted error is enough to discard a finished response.
    if (response && this.errors.length === 0) return response;
    return this.onErrorsHandler(request, this.errors);
  }

  protected handleServiceRequest(request: JsonRpcRequest): JsonRpcResponse {
    const { resource: resourceId, fetchMutations } = request.params;
    const resource = this.getResource(resourceId) as Resource | null | undefined;
    if (!resource) {
      return this.jsonrpcService.createError(request, {
        code: JsonRpcErrorCode.INVALID_PARAMS,
        message: `resource not found: ${resourceId}`,
      });
    }
    // A member whose value is undefined can't be told from one that doesn't exist; both are
    // answered as method not found.
    const member = this.getMember(resource, request.method);
    if (member === undefined) {
      return this.jsonrpcService.createError(request, {
        code: JsonRpcErrorCode.METHOD_NOT_FOUND,
        message: request.method,
      });
    }

    // Helpers arrive as references and are swapped for the live objects, also deep inside an
    // argument. Where `getResource` answers undefined, the reference itself is passed on.
    const objects = replaceDeep(unpackArguments(request.params), part =>
      isReference(part) && part._type === 'HELPER' ? this.getResource(part.resourceId) : undefined,
    ) as unknown[];
    // Has to be read before the call, so that the mutations sent back include those the call
    // makes. What a returned promise changes later isn't among them.
    const lastChange = getStateSender().lastNumber;
    // `apply` keeps `this` bound to the resource. A member that is no function is simply read, and
    // the arguments go unused.
    const result = typeof member === 'function' ? member.apply(resource, objects) : member;
    const response = this.serializePayload(result, request);
    if (fetchMutations) response.mutations = getStateSender().recordsSince(lastChange);
    return response;
  }

  protected getMember(resource: Resource, name: string): unknown {
    return resource[name];
  }

  protected serializePayload(result: unknown, request: JsonRpcRequest): JsonRpcResponse {
    const respond = (value: unknown) => this.jsonrpcService.createResponse(request.id, value);
    if (typeof result !== 'object' || result === null) return respond(result);

    if (isObservable(result)) {
      const resourceId = `${request.params.resource}.${request.method}`;
      // The id is made of resource and member, such as 'ScenesService.sceneAdded'. Asking again
      // gives the same reference without a second subscription, which would send every event
      // twice.
      if (!this.subscriptions.has(resourceId)) {
        const subscription = result.subscribe(data =>
          this.emit({ emitter: 'STREAM', resourceId, data }),
        );
        this.subscriptions.set(resourceId, subscription);
      }
      return respond({ _type: 'SUBSCRIPTION', resourceId, emitter: 'STREAM' });
    }

    if (typeof (result as PromiseLike<unknown>).then === 'function') {
      const promiseId = uuid();
      // The event can't overtake the response, even for a promise that has already settled:
      // `toSendable` is async, so emitting waits until this call has returned.
      this.followPromise(result as PromiseLike<unknown>, promiseId, request);
      return respond({ _type: 'SUBSCRIPTION', resourceId: promiseId, emitter: 'PROMISE' });
    }

    const { compactMode } = request.params;
    // The comparison tells `toReference` whether a part is the result itself or lies inside it.
    return respond(
      replaceDeep(result, part => this.toReference(part, compactMode, part !== result)),
    );
  }

  protected onErrorsHandler(request: JsonRpcRequest, errors: unknown[]): JsonRpcResponse {
    return this.jsonrpcService.createError(request, {
      code: JsonRpcErrorCode.INTERNAL_SERVER_ERROR,
      message: errors.map(describeError).join(';'),
    });
  }

  getResourceScheme(resourceId: string): Record<string, string> | null {
    const resource = this.getResource(resourceId) as Resource | null | undefined;
    if (!resource) {
      // Noted and not thrown; `executeServiceRequest` finds it and answers with an error.
      this.errors.push(`Resource not found: ${resourceId}`);
      return null;
    }
    return describeMembers(resource);
  }

  /**
   * A resource without `getModel` has an empty model, so its reference carries nothing but type
   * and id.
   */
  getResourceModel(resource: object): object {
    const { getModel } = resource as { getModel?: () => object };
    return getModel ? getModel.call(resource) : {};
  }

  sendPromiseMessage(message: { data: unknown; promiseId: string; isRejected: boolean }) {
    const { promiseId, isRejected } = message;
    void toSendable(message.data).then(data =>
      this.emit({ emitter: 'PROMISE', resourceId: promiseId, data, isRejected }),
    );
  }

  private emit(event: Omit<EventRecord, '_type'>) {
    this.serviceEvent.next(this.jsonrpcService.createEvent(event));
  }

  /**
   * With `noReturn` the outcome isn't sent. A rejection is then logged here, as the caller won't
   * hear of it.
   */
  private followPromise(promise: PromiseLike<unknown>, promiseId: string, request: JsonRpcRequest) {
    promise.then(
      data => {
        if (!request.params.noReturn)
          this.sendPromiseMessage({ data, promiseId, isRejected: false });
      },
      error => {
        if (request.params.noReturn) {
          const member = `${request.params.resource}.${request.method}`;
          console.error(`Rejected promise from async action call to ${member}:`, error);
        } else {
          this.sendPromiseMessage({ data: error, promiseId, isRejected: true });
        }
      },
    );
  }

  /**
   * Answers undefined for primitives, arrays and plain objects, which tells `replaceDeep` to keep
   * them or go further in. What it does return isn't walked again, so a model is sent just as
   * `getModel` gave it.
   */
  private toReference(part: unknown, compact = false, isNested = false): object | undefined {
    if (part instanceof Service) {
      const model = compact ? {} : this.getResourceModel(part);
      return { _type: 'SERVICE', resourceId: part.serviceName, ...model };
    }
    if (isHelper(part)) {
      const reference = { _type: 'HELPER', resourceId: part._resourceId };
      if (compact) return reference;
      // An API may show its callers other objects under the same ids, with models of their own.
      const shown = isNested ? this.getResource(part._resourceId) : part;
      // Two spreads would give each of these objects a shape of its own, which is slow to make and to read.
      return Object.assign(reference, this.getResourceModel(shown ?? {}));
    }
    if (part instanceof RealmObject) {
      return { _type: 'REALM_OBJECT', resourceId: part.idString, realmType: part.schema.name };
    }
    // Not every other object has a text. Here the caller hears of it; on its way it would be lost.
    if (typeof part === 'object' && part !== null && !isWalkable(part)) {
      // The round trip leaves what JSON makes of the object: a Date becomes its ISO text, a Map
      // becomes `{}`. A cyclic object throws here, within the request, and so ends up in an error
      // response.
      return JSON.parse(JSON.stringify(part));
    }
    return undefined;
  }
}
