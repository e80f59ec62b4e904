import { GuardedApi } from './guarded-api';
import type { JsonRpcRequest } from './jsonrpc';

class StoredActions extends GuardedApi {}

/** Other programs can store one too, so it is refused what they are. A failure stays in the log. */
export function runStoredAction(action: JsonRpcRequest) {
  const request = { ...action, params: { ...action.params, noReturn: true } };
  const { error } = (StoredActions.instance as StoredActions).executeServiceRequest(request);
  if (error) console.error(`${request.params.resource}.${request.method} failed:`, error.message);
}
