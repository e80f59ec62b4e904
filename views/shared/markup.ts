/** A piece of a sentence: plain text, or the text inside a tag. */
export interface MarkupPiece {
  tag?: string;
  text: string;
}

const element = /<([a-z][\w-]*)(?:\s[^<>]*?)?(?:\/>|>(.*?)<\/\1\s*>)/gis;

const namedEntities: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };

const decode = (text: string) =>
  text.replace(/&(?:(amp|lt|gt|quot|apos)|#(\d+|x[\da-fA-F]+));/g, (typed, name, number) => {
    if (name) return namedEntities[name];
    const codePoint = Number(`0${number}`);
    return codePoint <= 0x10ffff ? String.fromCodePoint(codePoint) : typed;
  });

/**
 * The outermost tags of a sentence and the text between them. Of tags inside others only the text
 * remains. What is no whole element stays as typed: a name with "<" or "&" costs no sentence its links.
 */
export function parseMarkup(message: string): MarkupPiece[] {
  const pieces: MarkupPiece[] = [];
  let end = 0;
  for (const { 0: whole, 1: tag, 2: inner = '', index } of message.matchAll(element)) {
    const text = parseMarkup(inner)
      .map(piece => piece.text)
      .join('');
    pieces.push({ text: decode(message.slice(end, index)) }, { tag, text });
    end = index + whole.length;
  }
  return [...pieces, { text: decode(message.slice(end)) }];
}
