import type { Subscription } from 'rxjs';
import { Inject, Service } from 'services/core';
import { getStateSender } from 'services/core/replication';
import { getIpc } from 'shell/client/ipc';
import type { InternalApiService } from './internal-api';
import type { JsonRpcRequest, JsonRpcResponse } from './jsonrpc';

/** Connects the worker's services to the calls of the other windows. */
export class IpcServerService extends Service {
  @Inject() private internalApiService!: InternalApiService;

  private stopRequests: (() => void) | null = null;
  private events: Subscription | null = null;

  listen() {
    this.stopRequests = getIpc().on('services-request', (request: JsonRpcRequest) => {
      const response = this.exec(request);
      if (!request.params.noReturn) this.sendResponse(request, response);
    });
    this.events = this.internalApiService.serviceEvent.subscribe(event => this.sendEvent(event));
    getIpc().send('services-listening', true);
  }

  stopListening() {
    getIpc().send('services-listening', false);
    this.stopRequests?.();
    this.events?.unsubscribe();
  }

  exec(request: JsonRpcRequest): JsonRpcResponse {
    return this.internalApiService.executeServiceRequest(request);
  }

  sendEvent(event: object) {
    try {
      getStateSender().flush();
      getIpc().send('services-message', event);
    } catch (error) {
      console.error(
        'Failed to send event to an IPC client. Make sure the object is serializable',
        error,
        event,
      );
    }
  }

  private sendResponse(request: JsonRpcRequest, response: JsonRpcResponse) {
    const { appliedChange } = request.params;
    try {
      // A blocked window can't take the changes from their own road before the answer.
      if (appliedChange !== undefined) response.changes = getStateSender().since(appliedChange);
      else getStateSender().flush();
      getIpc().send('services-response', response);
    } catch (error) {
      console.error('Failed to send services response', error, request, response);
    }
  }
}
