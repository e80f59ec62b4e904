const letters = new Intl.Segmenter();
const encoder = new TextEncoder();

/** Gives the size of a letter, or of a text. */
export type TextMeasure = (text: string) => number;

export const countCharacters: TextMeasure = text => text.length;
export const countBytes: TextMeasure = text => encoder.encode(text).length;

/** As many whole letters from its start as fit. */
export function cutText(text: string, most: number, measure: TextMeasure) {
  let size = 0;
  for (const { segment, index } of letters.segment(text)) {
    size += measure(segment);
    if (size > most) return text.slice(0, index);
  }
  return text;
}
