import { sendRequest } from 'util/send-request';
import { limits } from './context';

/** The whole answer to a request that the first window waits for. A refusal rejects with the Response. */
export async function fetchInTime(address: string): Promise<Buffer> {
  const late = new AbortController();
  const timer = setTimeout(() => late.abort(new Error('No answer came in time')), limits.check);
  try {
    const response = await sendRequest(address, { signal: late.signal });
    if (!response.ok) throw response;
    return Buffer.from(await response.arrayBuffer());
  } finally {
    clearTimeout(timer);
  }
}
