/** The most that YouTube takes. */
const titleLength = 100;
export const descriptionBytes = 5000;

const portraitMark = ' (Portrait)';

const letters = new Intl.Segmenter();
const encoder = new TextEncoder();

/** As many whole letters from its start as fit. */
function cut(text: string, most: number, measure: (letter: string) => number) {
  let size = 0;
  for (const { segment, index } of letters.segment(text)) {
    size += measure(segment);
    if (size > most) return text.slice(0, index);
  }
  return text;
}

const cutTitle = (title: string, most = titleLength) => cut(title, most, ({ length }) => length);

export const makeVerticalTitle = (title: string) =>
  cutTitle(title, titleLength - portraitMark.length) + portraitMark;

/** YouTube refuses the two signs, as it fears for its pages. */
const withoutTags = (text: string) => text.replaceAll('<', '‹').replaceAll('>', '›');

export const toYoutubeDescription = (description: string) =>
  cut(withoutTags(description), descriptionBytes, letter => encoder.encode(letter).length);

/** What the user has typed, as YouTube takes it. */
export const toYoutubeTexts = ({ title, description }: { title: string; description: string }) => ({
  title: cutTitle(withoutTags(title)),
  description: toYoutubeDescription(description),
});
