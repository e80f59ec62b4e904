import { Inject } from 'services/core';
import type { ExternalApiService } from '../external-api';
import { notAvailable } from '../guarded-api';
import {
  type EventRecord,
  isReference,
  type JsonRpcError,
  JsonRpcErrorCode,
  type JsonRpcRequest,
  type JsonRpcResponse,
  type JsonrpcService,
} from '../jsonrpc';
import { notJson, parseRequest, validateRequest } from '../outside-requests';
import { Client } from './client';
import type { Connection } from './connection';
import { isToken } from './token';

const refusal = (message: string): JsonRpcError => ({
  code: JsonRpcErrorCode.INTERNAL_JSON_RPC_ERROR,
  message,
});

const busy = refusal('API server is busy. Try again later');
const invalidToken = refusal('Invalid token');
const unauthorized = refusal('Authorization required. Use TcpServerService.auth(token) method');

/** A longer one is not read before the token: parsing megabytes can take a second. */
const maxStrangerLine = 16 * 1024;

/** They tell clients why the others are held back, and when that is over. */
const forcedEvents = new Set([
  'collectionWillSwitch',
  'collectionAdded',
  'collectionRemoved',
  'collectionSwitched',
  'collectionUpdated',
  'studioModeChanged',
]);

/** The connected programs: answers each of their requests, and gives them their events. */
export class Clients {
  @Inject() private externalApiService!: ExternalApiService;
  @Inject() private jsonrpcService!: JsonrpcService;

  isRequestsHandlingStopped = false;
  isEventsSendingStopped = true;

  /** One client has overridden both, for all. */
  private forceRequests = false;
  private readonly clients = new Set<Client>();

  constructor(private readonly getToken: () => string) {}

  add(connection: Connection, isAuthorized: boolean) {
    this.clients.add(
      new Client(connection, isAuthorized, {
        line: (client, line) => this.onRequestHandler(client, line),
        gone: client => this.clients.delete(client),
      }),
    );
  }

  disconnectAll() {
    for (const client of this.clients) client.disconnect();
  }

  onServiceEventHandler(event: { result: EventRecord }) {
    const { emitter, resourceId } = event.result;
    const isHeldBack = this.isEventsSendingStopped && !this.forceRequests;
    if (emitter === 'STREAM' && isHeldBack && !forcedEvents.has(resourceId.split('.')[1])) return;
    let line: string | undefined;
    for (const client of this.clients) {
      if (!client.listenAllSubscriptions && !client.subscriptions.has(resourceId)) continue;
      if (emitter === 'PROMISE') client.subscriptions.delete(resourceId);
      try {
        line ??= this.externalApiService.formatEvent(event);
        client.send(line);
      } catch (error) {
        console.info('unable to send response', resourceId, error);
      }
    }
  }

  private onRequestHandler(client: Client, line: string) {
    const response = this.answer(client, line);
    client.send(
      this.externalApiService.formatResponse(
        response ?? this.jsonrpcService.createError(null, notJson),
      ),
    );
    // A web page can post any body to the port, but only behind a first line that is no JSON.
    if (!response) client.disconnect();
  }

  /** Nothing for a request that is past understanding. */
  private answer(client: Client, line: string): JsonRpcResponse | undefined {
    if (!client.isAuthorized && line.length > maxStrangerLine) {
      return this.jsonrpcService.createError(null, unauthorized);
    }
    const request = parseRequest(line);
    if (request === null) return undefined;
    if (this.isRequestsHandlingStopped && !this.forceRequests) {
      return this.jsonrpcService.createError(request, busy);
    }
    const outcome = validateRequest(request) ?? this.followDirective(client, request);
    if (outcome === notJson) return undefined;
    if (typeof outcome === 'boolean')
      return this.jsonrpcService.createResponse(request.id, outcome);
    if (outcome) return this.jsonrpcService.createError(request, outcome);

    const response = this.externalApiService.executeServiceRequest(request);
    const { result } = response;
    if (isReference(result) && result._type === 'SUBSCRIPTION') {
      client.subscriptions.add(result.resourceId);
    }
    return response;
  }

  /** The result or the error of what the server answers by itself; nothing for any other request. */
  private followDirective(
    client: Client,
    { method, params: { resource, args } }: JsonRpcRequest,
  ): boolean | JsonRpcError | undefined {
    if (resource === 'FileManagerService') return notAvailable;
    const directive = resource === 'TcpServerService' && method;
    if (directive === 'auth') {
      if (!args) return notJson;
      if (!isToken(args[0], this.getToken())) return invalidToken;
      client.isAuthorized = true;
      return true;
    }
    if (!client.isAuthorized) return unauthorized;
    if (method === 'unsubscribe' && this.externalApiService.subscriptions.has(resource)) {
      return client.subscriptions.delete(resource);
    }
    if (directive === 'listenAllSubscriptions') {
      client.listenAllSubscriptions = true;
      return true;
    }
    if (directive === 'forceRequests') {
      if (!args) return notJson;
      this.forceRequests = Boolean(args[0]);
      return true;
    }
    return undefined;
  }
}
