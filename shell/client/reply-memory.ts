const headerBytes = 8;
const tooLong = -1;

/**
 * The memory through which the socket's thread hands the page the answer of a blocking call. The
 * answer comes as bytes: four for the call's number, then the text.
 */
export function replyMemory(memory: SharedArrayBuffer) {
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
