import { getResource } from 'services/core';
import { isRecord } from 'util/records';
import {
  type JsonRpcError,
  JsonRpcErrorCode,
  type JsonRpcRequest,
  type JsonRpcResponse,
} from './jsonrpc';
import { type Resource, RpcApi } from './rpc-api';

export const notAvailable: JsonRpcError = {
  code: JsonRpcErrorCode.INTERNAL_JSON_RPC_ERROR,
  message: 'The requested resource is not available.',
};

export class ResourceRefusal extends Error {}

/** Those that read and write any file, and those that would carry out a request for them. */
const refusedServices = new Set([
  'CollectionToolsService',
  'FileManagerService',
  'MediaGalleryService',
  'PlatformAppAssetsService',
  'SharedStorageService',
  'InternalApiService',
  'IpcServerService',
  'ExternalApiService',
]);

/** Members of other services that would send away, read or replace any file that they are given. */
const refusedMembers = new Set([
  ...['uploadToStorage', 'uploadToYoutube', 'uploadRecording'],
  ...['loadWidgetFile', 'saveWidgetFile', 'saveOverlay'],
]);

/** Most else of the highlighter leads to a file being read, written or deleted that the caller names. */
const openHighlighterMembers = new Set(['state', 'notificationAction']);

/** They would serve a folder that the caller names, or run an app that it has made up. */
const refusedAppMembers = new Set(['loadUnpackedApp', 'validateManifest', 'loadApp', 'LOAD_APP']);

const isRefused = (resource: Resource, name: string) =>
  refusedMembers.has(name) ||
  (resource.serviceName === 'PlatformAppsService' && refusedAppMembers.has(name)) ||
  (resource.serviceName === 'HighlighterService' && !openHighlighterMembers.has(name));

/** They belong to the machinery of services and objects, not to what one offers. */
export const isHiddenMember = (name: string) =>
  name === 'store' || name === 'init' || name in Object.prototype;

/** As an id or a key in the state, that name leads to what every object inherits, in every window. */
function refusePrototype(value: unknown) {
  if (value === '__proto__') throw new Error('"__proto__" cannot be an argument');
  if (Array.isArray(value)) value.forEach(refusePrototype);
  else if (isRecord(value)) Object.entries(value).forEach(refusePrototype);
}

/** The name in the id of a resource, without the arguments of a helper. */
export function nameOf(resourceId: string) {
  const bracket = resourceId.indexOf('[');
  return bracket < 0 ? resourceId : resourceId.slice(0, bracket);
}

/** Carries out requests that somebody outside the studio may have written. */
export abstract class GuardedApi extends RpcApi {
  /** Also the references among the arguments come this way. */
  getResource(resourceId: string): unknown {
    if (refusedServices.has(resourceId)) throw new ResourceRefusal(resourceId);
    const name = nameOf(resourceId);
    if (name === resourceId) return this.findResource(resourceId, name);
    const args: unknown[] = JSON.parse(resourceId.slice(name.length));
    refusePrototype(args);
    return this.findResource(resourceId, name, args);
  }

  protected findResource(resourceId: string, _name: string, _args?: unknown[]): unknown {
    return getResource(resourceId);
  }

  protected override handleServiceRequest(request: JsonRpcRequest): JsonRpcResponse {
    const args = request.params.args ?? [];
    // A record with a `length` would be counted through, however large that is.
    if (!Array.isArray(args)) throw new Error('"args" must be a list');
    refusePrototype(args);
    return super.handleServiceRequest(request);
  }

  protected override getMember(resource: Resource, name: string): unknown {
    if (isRefused(resource, name)) throw new ResourceRefusal(name);
    // A list with one name in it would be read as that name.
    return typeof name !== 'string' || isHiddenMember(name) ? undefined : resource[name];
  }

  protected override onErrorsHandler(request: JsonRpcRequest, errors: unknown[]): JsonRpcResponse {
    return errors.some(error => error instanceof ResourceRefusal)
      ? this.jsonrpcService.createError(request, notAvailable)
      : super.onErrorsHandler(request, errors);
  }
}
