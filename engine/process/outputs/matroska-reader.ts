/** Reads the encoded packets out of a Matroska stream as it arrives from an encoder. */

interface ReadTrack {
  number: number;
  /** The decoder's configuration. */
  configuration: Buffer;
}

export interface ReadBlock {
  track: number;
  /** Milliseconds from the start of the stream. */
  time: number;
  key: boolean;
  data: Buffer;
}

const id = {
  segment: 0x18538067,
  cluster: 0x1f43b675,
  tracks: 0x1654ae6b,
  timestamp: 0xe7,
  simpleBlock: 0xa3,
  blockGroup: 0xa0,
  block: 0xa1,
  reference: 0xfb,
  trackNumber: 0xd7,
  configuration: 0x63a2,
};

/** These hold elements of interest; their own end doesn't matter. */
const opened = new Set([id.segment, id.cluster]);

interface ElementHead {
  id: number;
  start: number;
  size: number;
}

/** A number of variable length: the leading zero bits of its first byte tell how many follow. */
function variableNumber(bytes: Buffer, at: number, keepMarker: boolean) {
  if (at >= bytes.length) return null;
  const length = Math.clz32(bytes[at]) - 23;
  if (length > 8) throw new Error('The encoder sent a damaged stream');
  if (at + length > bytes.length) return null;
  let value = keepMarker ? bytes[at] : bytes[at] & (0xff >> length);
  for (let index = 1; index < length; index++) value = value * 256 + bytes[at + index];
  return { value, length };
}

function elementHead(bytes: Buffer, at: number): ElementHead | null {
  const name = variableNumber(bytes, at, true);
  const size = name && variableNumber(bytes, at + name.length, false);
  if (!size) return null;
  return { id: name.value, start: at + name.length + size.length, size: size.value };
}

function* elements(bytes: Buffer): Generator<{ id: number; body: Buffer }> {
  for (let at = 0; at < bytes.length; ) {
    const head = elementHead(bytes, at);
    if (!head) return;
    at = head.start + head.size;
    yield { id: head.id, body: bytes.subarray(head.start, at) };
  }
}

const unsigned = (bytes: Buffer) => bytes.reduce((value, byte) => value * 256 + byte, 0);

export class MatroskaReader {
  private waiting: Buffer[] = [];
  private waitingLength = 0;
  private wanted = 0;
  private clusterTime = 0;

  constructor(
    private onTracks: (tracks: ReadTrack[]) => void,
    private onBlock: (block: ReadBlock) => void,
  ) {}

  write(chunk: Buffer) {
    this.waiting.push(chunk);
    this.waitingLength += chunk.length;
    if (this.waitingLength < this.wanted) return;

    const bytes = this.waiting.length === 1 ? chunk : Buffer.concat(this.waiting);
    let at = 0;
    this.wanted = 0;
    for (;;) {
      const head = elementHead(bytes, at);
      if (!head) break;
      if (opened.has(head.id)) {
        at = head.start;
        continue;
      }
      const end = head.start + head.size;
      if (end > bytes.length) {
        this.wanted = end - at;
        break;
      }
      this.onElement(head.id, bytes.subarray(head.start, end));
      at = end;
    }
    this.waiting = [bytes.subarray(at)];
    this.waitingLength = bytes.length - at;
  }

  private onElement(name: number, body: Buffer) {
    if (name === id.timestamp) this.clusterTime = unsigned(body);
    else if (name === id.simpleBlock) this.readBlock(body, (body[3] & 0x80) !== 0);
    else if (name === id.blockGroup) {
      const parts = [...elements(body)];
      const block = parts.find(part => part.id === id.block);
      if (block) this.readBlock(block.body, !parts.some(part => part.id === id.reference));
    } else if (name === id.tracks) this.readTracks(body);
  }

  private readTracks(body: Buffer) {
    const tracks: ReadTrack[] = [];
    for (const entry of elements(body)) {
      const fields = new Map([...elements(entry.body)].map(field => [field.id, field.body]));
      const number = fields.get(id.trackNumber);
      if (!number) continue;
      tracks.push({
        number: unsigned(number),
        configuration: Buffer.from(fields.get(id.configuration) ?? []),
      });
    }
    this.onTracks(tracks);
  }

  private readBlock(body: Buffer, key: boolean) {
    this.onBlock({
      track: body[0] & 0x7f,
      time: this.clusterTime + body.readInt16BE(1),
      key,
      // a copy, so that a kept packet doesn't keep the whole chunk
      data: Buffer.from(body.subarray(4)),
    });
  }
}
