/** What a page of the web and the host of its API tell each other. */

/** The tree of an API with every leaf replaced by true: all that the guest learns of it. */
export interface GuestSchema {
  [key: string]: true | GuestSchema;
}

export interface GuestInfo {
  webContentsId: string;
  schema: GuestSchema;
  /** Only this guest's requests arrive on it, each as the text that the page has written. */
  ipcChannel: string;
  /** Only a top document of one of these gets the API, is heard and is answered. */
  origins: string[];
}

export enum EResponseResultProcessing {
  None = 'none',
  File = 'file',
}

export interface GuestResponse {
  id: string;
  error: boolean;
  /** Packed; of a file its path. */
  result: string;
  resultProcessing: EResponseResultProcessing;
}

export interface GuestCallback {
  requestId: string;
  callbackId: string;
  /** A list, packed. */
  args: string;
}

export const tooManyCalls = 'Too many calls at once. Try again in a moment.';

/** JSON that also keeps bytes, `undefined` and every number. The page runs a copy of this text. */
export function pack(whole: unknown): string {
  return JSON.stringify(whole, function (this: Record<string, unknown>, key, value) {
    // A buffer has already made a list of itself.
    const own = this[key];
    if (own === undefined) return { __guestApiValue: 'undefined' };
    if (typeof own === 'number' && !Number.isFinite(own))
      return { __guestApiValue: 'number', text: String(own) };
    const isView = ArrayBuffer.isView(own);
    if (!isView && !(own instanceof ArrayBuffer)) return value;
    const bytes = isView
      ? new Uint8Array(own.buffer, own.byteOffset, own.byteLength)
      : new Uint8Array(own);
    let text = '';
    for (let start = 0; start < bytes.length; start += 8192)
      text += Reflect.apply(String.fromCharCode, null, bytes.subarray(start, start + 8192));
    return { __guestApiValue: isView ? 'bytes' : 'buffer', text: btoa(text) };
  });
}

/** The page runs a copy of this text too. */
export function unpack(packed: string): unknown {
  return JSON.parse(packed, (_key, value) => {
    const kind = value?.__guestApiValue;
    if (kind === 'undefined') return undefined;
    if (kind === 'number') return Number(value.text);
    if (kind !== 'bytes' && kind !== 'buffer') return value;
    const text = atob(value.text);
    const bytes = new Uint8Array(text.length);
    for (let index = 0; index < text.length; index++) bytes[index] = text.charCodeAt(index);
    return kind === 'bytes' ? bytes : bytes.buffer;
  });
}
