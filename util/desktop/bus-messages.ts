/**
 * Messages of D-Bus. A variant is written as `[signature, value]`, and read as its value; a dictionary
 * is an object. Of a file descriptor only its number passes.
 */

export const MessageType = { call: 1, reply: 2, error: 3, signal: 4 } as const;

/**
 * Apart from type, serial and body, the properties are header fields. writeMessage looks each up
 * by name in headerFields, so a new one needs an entry there. The body holds one value for each
 * complete type in signature; without a signature none of it is written.
 */
export interface BusMessage {
  type: number;
  /** Of the sender's messages, each has another one. */
  serial: number;
  path?: string;
  interface?: string;
  member?: string;
  /** The name of an error. */
  error?: string;
  /**
   * The serial of the call that this answers.
   */
  replyTo?: number;
  destination?: string;
  sender?: string;
  signature?: string;
  body: unknown[];
}

/** With their codes and types. */
const headerFields = {
  path: [1, 'o'],
  interface: [2, 's'],
  member: [3, 's'],
  error: [4, 's'],
  replyTo: [5, 'u'],
  destination: [6, 's'],
  sender: [7, 's'],
  signature: [8, 'g'],
} as const;
/**
 * The way back from a code to its name, for reading.
 */
const fieldNames = new Map<unknown, keyof typeof headerFields>(
  Object.entries(headerFields).map(([name, [code]]) => [code, name as keyof typeof headerFields]),
);

/**
 * The first byte of a message tells its byte order. Only this one is written and accepted, to
 * match the LE methods below.
 */
const littleEndian = 'l'.charCodeAt(0);
const protocolVersion = 1;
/** Type, flags, version, lengths and serial. */
const startLength = 16;
/** The bus lets nothing larger pass. */
const mostBytes = 1 << 27;

/** As a buffer calls them, and their bytes. */
const numbers = {
  y: ['UInt8', 1],
  n: ['Int16LE', 2],
  q: ['UInt16LE', 2],
  i: ['Int32LE', 4],
  u: ['UInt32LE', 4],
  b: ['UInt32LE', 4],
  h: ['UInt32LE', 4],
  x: ['BigInt64LE', 8],
  t: ['BigUInt64LE', 8],
  d: ['DoubleLE', 8],
} as const;
const isNumber = (type: string): type is keyof typeof numbers => Object.hasOwn(numbers, type);

/** Values of a type begin at a multiple of it. */
function alignmentOf([kind]: string): number {
  if (isNumber(kind)) return numbers[kind][1];
  if (kind === '(' || kind === '{') return 8;
  // Strings, paths and arrays begin with a length of 4 bytes. The length of a signature takes one
  // byte, and a variant begins with a signature.
  return kind === 'g' || kind === 'v' ? 1 : 4;
}

/** `a{sv}(ii)u` is `a{sv}`, `(ii)` and `u`. */
function splitSignature(signature: string): string[] {
  const types: string[] = [];
  for (let start = 0, end = 0; start < signature.length; start = end) {
    // An "a" belongs to the type behind it. In a{sv}(ii)u, end passes the "a", then runs from the
    // opening brace until depth is 0 again, at 5, where the next type starts.
    while (signature[end] === 'a') end++;
    let depth = 0;
    do {
      if ('({'.includes(signature[end])) depth++;
      if (')}'.includes(signature[end])) depth--;
      end++;
    } while (depth > 0 && end < signature.length);
    types.push(signature.slice(start, end));
  }
  return types;
}

class Writer {
  private bytes = Buffer.alloc(256);
  private length = 0;

  result() {
    return this.bytes.subarray(0, this.length);
  }

  align(size: number) {
    // The bytes missing to the next multiple of size, which must be a power of two: at length 13
    // and size 8, -13 & 7 is 3, which leads to 16.
    this.take(-this.length & (size - 1));
  }

  write(type: string, value: unknown) {
    this.align(alignmentOf(type));
    if (type[0] === 'a') return this.writeArray(type.slice(1), value as object);
    if (type[0] === '(' || type[0] === '{') {
      // An entry of a dictionary comes as a pair of key and value, so it is written like a struct
      // of two.
      const members = value as unknown[];
      for (const [at, member] of splitSignature(type.slice(1, -1)).entries())
        this.write(member, members[at]);
      return;
    }
    if (isNumber(type)) {
      const [kind, size] = numbers[type];
      // Room is taken before bytes is touched, since take can put a larger buffer in its place.
      const at = this.take(size);
      if (kind === 'BigInt64LE' || kind === 'BigUInt64LE')
        this.bytes[`write${kind}`](BigInt(value as number), at);
      else this.bytes[`write${kind}`](Number(value), at);
    } else if (type === 'v') {
      const [signature, content] = value as [string, unknown];
      this.write('g', signature);
      this.write(signature, content);
    } else if (type === 's' || type === 'o' || type === 'g') {
      // The name of a source can hold a zero, on which the bus would hang up.
      const text = String(value).replaceAll('\0', '');
      // Counts bytes of UTF-8, not characters, and leaves out the closing zero, for which one byte
      // more is taken below.
      const length = Buffer.byteLength(text);
      this.write(type === 'g' ? 'y' : 'u', length);
      const at = this.take(length + 1);
      this.bytes.write(text, at);
    } else throw new Error(`Values of the type "${type}" can't be sent`);
  }

  private writeArray(type: string, value: object) {
    // The length is known only after the items, so its place is kept free. It leaves out the
    // padding before the first item, which is there even when the array is empty.
    const lengthAt = this.take(4);
    this.align(alignmentOf(type));
    const start = this.length;
    for (const item of type[0] === '{' ? Object.entries(value) : (value as unknown[]))
      this.write(type, item);
    this.bytes.writeUInt32LE(this.length - start, lengthAt);
  }

  /** Room for so many bytes, which are 0. */
  private take(count: number): number {
    const at = this.length;
    this.length += count;
    if (this.length > this.bytes.length) {
      // Must be filled with zeros: padding and the ends of strings are never written, only taken.
      const larger = Buffer.alloc(this.length * 2);
      this.bytes.copy(larger);
      this.bytes = larger;
    }
    return at;
  }
}

/**
 * Takes the same steps as Writer. Positions count from the start of data, which must be the start
 * of a message for align to skip the right padding.
 */
class Reader {
  constructor(
    private readonly data: Buffer,
    private at = 0,
  ) {}

  read(type: string): unknown {
    this.align(alignmentOf(type));
    if (type[0] === 'a') return this.readArray(type.slice(1));
    if (type[0] === '(' || type[0] === '{')
      return splitSignature(type.slice(1, -1)).map(member => this.read(member));
    if (isNumber(type)) {
      const [kind, size] = numbers[type];
      // Values of 64 bits are read as bigint and become plain numbers too.
      const value = Number(this.data[`read${kind}`](this.take(size)));
      return type === 'b' ? value === 1 : value;
    }
    if (type === 'v') return this.read(this.read('g') as string);
    if (type !== 's' && type !== 'o' && type !== 'g')
      throw new Error(`Values of the type "${type}" can't be read`);
    const length = this.read(type === 'g' ? 'y' : 'u') as number;
    const at = this.take(length + 1);
    return this.data.toString('utf8', at, at + length);
  }

  private readArray(type: string): unknown {
    const length = this.read('u') as number;
    this.align(alignmentOf(type));
    const items: unknown[] = [];
    // The length counts bytes, not items, and begins behind the padding, so end is set only after
    // align.
    for (const end = this.at + length; this.at < end; ) items.push(this.read(type));
    return type[0] === '{' ? Object.fromEntries(items as [string, unknown][]) : items;
  }

  private align(size: number) {
    this.at += -this.at & (size - 1);
  }

  private take(count: number): number {
    this.at += count;
    return this.at - count;
  }
}

export function writeMessage({ type, serial, body, ...header }: BusMessage): Buffer {
  // The body is written first, since the head states its length.
  const content = new Writer();
  for (const [at, each] of splitSignature(header.signature ?? '').entries())
    content.write(each, body[at]);
  // What is undefined, empty or 0 stays out of the header. A member "Hello" becomes [3, ['s',
  // 'Hello']], a code with a variant.
  const fields = Object.entries(header)
    .filter(([, value]) => value)
    .map(([name, value]) => {
      const [code, fieldType] = headerFields[name as keyof typeof headerFields];
      return [code, [fieldType, value]];
    });
  const head = new Writer();
  const bodyLength = content.result().length;
  const start = [littleEndian, type, 0, protocolVersion, bodyLength, serial, fields];
  for (const [at, each] of splitSignature('yyyyuua(yv)').entries()) head.write(each, start[at]);
  // Neither length counts this padding. It puts the body at a multiple of 8, so the alignments
  // that content reckoned from 0 hold in the whole message.
  head.align(8);
  return Buffer.concat([head.result(), content.result()]);
}

/** The messages that have come whole, and the bytes behind them. Throws on what is no message. */
export function readMessages(received: Buffer): { messages: BusMessage[]; rest: Buffer } {
  const messages: BusMessage[] = [];
  let rest = received;
  while (rest.length >= startLength) {
    // At 12 stands the length of the header fields, which begin at 16; at 4 stands that of the
    // body. Fields of 45 bytes end at 61, so the body begins at 64.
    const bodyAt = Math.ceil((startLength + rest.readUInt32LE(12)) / 8) * 8;
    const end = bodyAt + rest.readUInt32LE(4);
    // Comes before the wait for more bytes, or a wrong length would keep the caller collecting for
    // a message that never comes whole.
    if (rest[0] !== littleEndian || end > mostBytes) throw new Error('This is no message of a bus');
    if (rest.length < end) break;
    messages.push(readMessage(rest.subarray(0, end), bodyAt));
    rest = rest.subarray(end);
  }
  return { messages, rest };
}

function readMessage(data: Buffer, bodyAt: number): BusMessage {
  const message: BusMessage = { type: data[1], serial: data.readUInt32LE(8), body: [] };
  // Begins at 12, since the array is read together with its length.
  const fields = new Reader(data, startLength - 4).read('a(yv)') as [number, unknown][];
  for (const [code, value] of fields) {
    // Fields with a code that headerFields lacks are skipped.
    const name = fieldNames.get(code);
    if (name) Object.assign(message, { [name]: value });
  }
  const body = new Reader(data, bodyAt);
  message.body = splitSignature(message.signature ?? '').map(type => body.read(type));
  return message;
}
