/** An mp4 or mov file is made of boxes: a length, four letters, and a body of fields or of more boxes. */

export const boxHeaderBytes = 8;

export function words(...values: number[]): Buffer {
  const bytes = Buffer.alloc(values.length * 4);
  for (const [index, value] of values.entries()) bytes.writeUInt32BE(value >>> 0, index * 4);
  return bytes;
}

/** The two words of a field of 64 bits. */
export const wide = (value: number) => [Math.floor(value / 2 ** 32), value % 2 ** 32];

export const lengthOf = (pieces: Buffer[]) => pieces.reduce((sum, piece) => sum + piece.length, 0);

/** In pieces: to join those of a long recording, and again for each box around it, would hold up the streams. */
export function box(type: string, ...content: (Buffer | Buffer[])[]): Buffer[] {
  const pieces = content.flat();
  return [words(boxHeaderBytes + lengthOf(pieces)), Buffer.from(type, 'latin1'), ...pieces];
}

export function* boxesIn(body: Buffer): Generator<[type: string, body: Buffer]> {
  for (let at = 0; at < body.length; ) {
    const length = body.readUInt32BE(at);
    if (length < boxHeaderBytes) throw new Error('A box is shorter than its header');
    const type = body.toString('latin1', at + 4, at + boxHeaderBytes);
    yield [type, body.subarray(at + boxHeaderBytes, at + length)];
    at += length;
  }
}

export const findBoxes = (body: Buffer, wanted: string): Buffer[] =>
  [...boxesIn(body)].flatMap(([type, inner]) => (type === wanted ? [inner] : []));

/** The body of the first box at the end of that way down. Throws when there is none. */
export const findBox = (body: Buffer, ...way: string[]): Buffer =>
  way.reduce((outer, type) => {
    const [inner] = findBoxes(outer, type);
    if (!inner) throw new Error(`The box "${type}" is missing`);
    return inner;
  }, body);

/** Reads, one after another, the fields of a box that begins with a version and flags. */
export class Fields {
  private at = 4;

  constructor(private body: Buffer) {}

  get flags() {
    return this.body.readUIntBE(1, 3);
  }

  word() {
    this.at += 4;
    return this.body.readUInt32BE(this.at - 4);
  }

  long() {
    return this.word() * 2 ** 32 + this.word();
  }

  /** Its width depends on the version. */
  time() {
    return this.body[0] === 0 ? this.word() : this.long();
  }

  /** A word that is only there when its flag is set. */
  optional(flag: number) {
    return this.flags & flag ? this.word() : undefined;
  }

  rest() {
    return this.body.subarray(this.at);
  }
}

const tablePieceBytes = 65_536;

/** Rows of words, kept as they will be written: a recording of a day has ten million. */
export class Table {
  rows = 0;
  private full: Buffer[] = [];
  private bytes = Buffer.allocUnsafe(tablePieceBytes);
  private length = 0;

  add(...row: number[]) {
    if (this.length + row.length * 4 > tablePieceBytes) {
      this.full.push(this.bytes.subarray(0, this.length));
      this.bytes = Buffer.allocUnsafe(tablePieceBytes);
      this.length = 0;
    }
    for (const value of row) this.length = this.bytes.writeUInt32BE(value >>> 0, this.length);
    this.rows++;
  }

  /** For tables whose rows say how often a value comes in a row, and which. */
  count(value: number) {
    const { bytes, length } = this;
    if (length === 0 || bytes.readUInt32BE(length - 4) !== value >>> 0) this.add(1, value);
    else bytes.writeUInt32BE(bytes.readUInt32BE(length - 8) + 1, length - 8);
  }

  /** `fields` stand before the number of rows. */
  toBox(type: string, ...fields: number[]) {
    const last = this.bytes.subarray(0, this.length);
    return box(type, words(0, ...fields, this.rows), this.full, last);
  }
}
