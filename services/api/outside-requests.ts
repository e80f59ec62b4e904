import { type JsonRpcError, JsonRpcErrorCode, type JsonRpcRequest } from './jsonrpc';

export const notJson: JsonRpcError = {
  code: JsonRpcErrorCode.INVALID_REQUEST,
  message:
    'Make sure that the request is valid json. If request string contains multiple requests, ensure requests are separated by a single newline character LF ( ASCII code 10)',
};

/**
 * Null for a line that is no JSON. Anything else may still lack what `validateRequest` asks for. An id is a text or
 * a number: of anything else, not every Node could write each depth into the answer.
 */
export function parseRequest(line: string): JsonRpcRequest | null {
  try {
    const request = JSON.parse(line);
    if (typeof request?.id === 'object') delete request.id;
    return request;
  } catch {
    return null;
  }
}

/** What is wrong with it, if anything. */
export function validateRequest({ id, params }: JsonRpcRequest): JsonRpcError | undefined {
  let message = '';
  if (!id) message += ' id is required;';
  if (!params) message += ' params is required;';
  else if (!params.resource) message += ' resource is required;';
  return message ? { code: JsonRpcErrorCode.INVALID_PARAMS, message } : undefined;
}
