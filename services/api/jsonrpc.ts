import { ExecuteInCurrentWindow, type MutationRecord, Service } from 'services/core';
import type { CatchUp } from 'services/core/replication';
import { packArguments, type SentArguments } from 'services/core/sent-arguments';
import type { ServicesByName } from 'services/services-by-name';
import { v4 as uuid } from 'uuid';
import type { OpenMembers } from './open-members';

export enum JsonRpcErrorCode {
  INVALID_REQUEST = -32600,
  METHOD_NOT_FOUND = -32601,
  INVALID_PARAMS = -32602,
  INTERNAL_JSON_RPC_ERROR = -32603,
  INTERNAL_SERVER_ERROR = -32000,
}

export interface JsonRpcRequestOptions {
  /** References in the result carry no model. */
  compactMode?: boolean;
  /** The response names the changes that the request made. */
  fetchMutations?: boolean;
  /** No response is sent. */
  noReturn?: boolean;
  windowId?: string;
  /** The last change that the calling window has applied; the response brings all since. */
  appliedChange?: number;
}

export interface JsonRpcRequest {
  jsonrpc: '2.0';
  id?: string | number;
  method: string;
  params: JsonRpcRequestOptions & Partial<SentArguments> & { resource: string };
}

export interface JsonRpcError {
  code: JsonRpcErrorCode;
  message: string;
}

export interface JsonRpcResponse {
  jsonrpc: '2.0';
  id?: string | number | null;
  result?: unknown;
  error?: JsonRpcError;
  mutations?: MutationRecord[];
  changes?: CatchUp;
}

/** Stands in a result for what can't leave the worker. */
interface SubscriptionReference {
  _type: 'SUBSCRIPTION';
  resourceId: string;
  emitter: 'STREAM' | 'PROMISE';
}

interface ObjectReference {
  _type: 'SERVICE' | 'HELPER';
  resourceId: string;
}

interface RecordReference {
  _type: 'REALM_OBJECT';
  resourceId: string;
  realmType: string;
}

export interface EventRecord {
  _type: 'EVENT';
  emitter: 'STREAM' | 'PROMISE';
  resourceId: string;
  data: unknown;
  /** Only of promises. */
  isRejected?: boolean;
}

type TypedReference = SubscriptionReference | ObjectReference | RecordReference | EventRecord;

export function isReference(value: unknown): value is TypedReference {
  return typeof (value as { _type?: unknown } | null)?._type === 'string';
}

/** None of them fits what is no method. */
type ArgumentsOf<Member> = Member extends (...args: infer Args) => unknown ? Args : never;

const createRequestWithOptions = (
  resource: string,
  method: string,
  options: JsonRpcRequestOptions,
  ...args: unknown[]
): JsonRpcRequest => ({
  jsonrpc: '2.0',
  id: uuid(),
  method,
  params: { resource, ...packArguments(args), ...options },
});

/** Writes the messages of calls between windows, of stored actions and of the control API. */
export class JsonrpcService extends Service {
  /** For a call that is known here, and open to stored actions; others are made `WithOptions`. */
  @ExecuteInCurrentWindow()
  createRequest<
    Name extends keyof ServicesByName & keyof OpenMembers,
    Method extends keyof ServicesByName[Name] & OpenMembers[Name],
  >(
    service: Name,
    method: Method,
    ...args: ArgumentsOf<ServicesByName[Name][Method]>
  ): JsonRpcRequest {
    return createRequestWithOptions(service, method, {}, ...args);
  }

  createRequestWithOptions = createRequestWithOptions;

  createResponse(id: JsonRpcRequest['id'], result: unknown): JsonRpcResponse {
    // JSON has no undefined, and a response without a result would be none.
    return { jsonrpc: '2.0', id, result: result ?? null };
  }

  createError(request: Pick<JsonRpcResponse, 'id'> | null, error: JsonRpcError): JsonRpcResponse {
    return { jsonrpc: '2.0', id: request?.id ?? null, error };
  }

  createEvent(event: Omit<EventRecord, '_type'>): {
    jsonrpc: '2.0';
    id: null;
    result: EventRecord;
  } {
    return { jsonrpc: '2.0', id: null, result: { _type: 'EVENT', ...event } };
  }
}
