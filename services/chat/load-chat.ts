import { type EmbeddedPage, isAbortedLoad } from 'shell/client/embedded-page';
import { requireHostSet } from 'util/send-request';

/** A load that another one has replaced is no failure. */
export async function loadChat(page: EmbeddedPage, address: string) {
  requireHostSet(address);
  try {
    await page.load(address);
  } catch (failure) {
    if (!isAbortedLoad(failure)) throw failure;
  }
}
