import { StringDecoder } from 'node:string_decoder';

export const maxLineBytes = 4 * 1024 * 1024;

/** Cuts what a client sends into lines, wherever its chunks end. Empty lines are left out. */
export class RequestLines {
  private readonly decoder = new StringDecoder('utf8');
  private line = '';
  private bytes = 0;
  // Of the line that has begun. Parsing it at each chunk would take longer with each.
  private depth = 0;
  private isInText = false;
  private isEscaped = false;

  /** The lines that the chunk completes. A null at the end stands for one that is too long. */
  take(chunk: Buffer): (string | null)[] {
    const lines: (string | null)[] = [];
    const text = this.decoder.write(chunk);
    for (let start = 0; start < text.length; ) {
      const feed = text.indexOf('\n', start);
      const piece = text.slice(start, feed < 0 ? text.length : feed);
      start += piece.length + 1;
      this.line += piece;
      this.bytes += Buffer.byteLength(piece);
      if (this.bytes > maxLineBytes) return [...lines, null];
      // Clients may leave the last line feed out.
      if (feed < 0 && this.staysOpen(piece)) break;
      if (this.line.trim() !== '') lines.push(this.line);
      this.beginLine();
    }
    return lines;
  }

  private staysOpen(piece: string): boolean {
    for (const character of piece) {
      if (this.isEscaped) this.isEscaped = false;
      else if (character === '"') this.isInText = !this.isInText;
      else if (this.isInText) this.isEscaped = character === '\\';
      else if (character === '{' || character === '[') this.depth++;
      else if (character === '}' || character === ']') this.depth--;
    }
    return this.depth > 0;
  }

  private beginLine() {
    this.line = '';
    this.bytes = 0;
    this.depth = 0;
    this.isInText = false;
    this.isEscaped = false;
  }
}
