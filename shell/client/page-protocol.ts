/**
 * Between a page and the main process. Texts are JSON; a blocking call's answer comes as bytes: the
 * call's number in four of them, then the text.
 */

/** From the page. With an `id` it wants an answer. */
export interface PageMessage {
  id?: number;
  channel: string;
  args: unknown[];
  blocking?: boolean;
}

export interface Reply {
  /** Of the message that it answers. */
  id?: number;
  value?: unknown;
  error?: string;
}

/** A page that has waited so long for an answer stops using the processor. */
export const spinMilliseconds = 2;

const headerBytes = 8;
const tooLong = -1;

/** The shared memory through which the socket's thread hands over the answer of a blocking call. */
export function replyStates(memory: SharedArrayBuffer) {
  const header = new Int32Array(memory, 0, headerBytes / 4);
  const content = new Uint8Array(memory, headerBytes);
  const decoder = new TextDecoder();
  return {
    /** Of the call that was answered last. */
    id: () => Atomics.load(header, 0),
    /** Null when the answer did not fit. */
    text: () => (header[1] === tooLong ? null : decoder.decode(content.slice(0, header[1]))),
    write(answer: ArrayBuffer) {
      const bytes = new Uint8Array(answer, 4);
      const fits = bytes.length <= content.length;
      if (fits) content.set(bytes);
      header[1] = fits ? bytes.length : tooLong;
      Atomics.store(header, 0, new DataView(answer).getInt32(0, true));
    },
  };
}
