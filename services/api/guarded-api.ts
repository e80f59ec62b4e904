import { getResource } from 'services/core';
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
  'FileManagerService',
  'MediaGalleryService',
  'InternalApiService',
  'IpcServerService',
  'ExternalApiService',
]);

/** They belong to the machinery of services and objects, not to what one offers. */
export const isHiddenMember = (name: string) =>
  name === 'store' || name === 'init' || name in Object.prototype;

/** Carries out requests that somebody outside the studio may have written. */
export abstract class GuardedApi extends RpcApi {
  /** Also the references among the arguments come this way. */
  getResource(resourceId: string): unknown {
    if (refusedServices.has(resourceId)) throw new ResourceRefusal(resourceId);
    return getResource(resourceId);
  }

  protected override getMember(resource: Resource, name: string): unknown {
    // A list with one name in it would be read as that name.
    return typeof name !== 'string' || isHiddenMember(name) ? undefined : resource[name];
  }

  protected override onErrorsHandler(request: JsonRpcRequest, errors: unknown[]): JsonRpcResponse {
    return errors.some(error => error instanceof ResourceRefusal)
      ? this.jsonrpcService.createError(request, notAvailable)
      : super.onErrorsHandler(request, errors);
  }
}
