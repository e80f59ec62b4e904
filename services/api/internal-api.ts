import { getResource, getStore } from 'services/core';
import type { MutationRecord } from 'services/core/store';
import { attachToReport } from 'shell/client/error-reports';
import { raiseUncaught } from 'util/raise-uncaught';
import type { JsonRpcRequest, JsonRpcResponse } from './jsonrpc';
import { RpcApi } from './rpc-api';

/** Carries out the requests of the studio's own windows. */
export class InternalApiService extends RpcApi {
  getResource(resourceId: string): unknown {
    return getResource(resourceId);
  }

  /** A change that a window's object makes: the worker makes it for everybody. */
  commitMutation({ type, payload }: MutationRecord) {
    getStore().commit(type, payload);
  }

  protected override onErrorsHandler(request: JsonRpcRequest, errors: unknown[]): JsonRpcResponse {
    for (const error of errors) {
      if (!(error instanceof Error)) continue;
      // Without its arguments: a key that was refused is one that no filter knows.
      attachToReport(error, { 'API request': `${request.params?.resource}.${request.method}` });
      raiseUncaught(error);
    }
    return super.onErrorsHandler(request, errors);
  }
}
