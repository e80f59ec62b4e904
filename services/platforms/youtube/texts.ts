import { countBytes, countCharacters, cutText } from 'util/cut-text';

/** The most that YouTube takes. */
export const titleLength = 100;
export const descriptionBytes = 5000;

const portraitMark = ' (Portrait)';

const cutTitle = (title: string, most = titleLength) => cutText(title, most, countCharacters);

export const makeVerticalTitle = (title: string) =>
  cutTitle(title, titleLength - portraitMark.length) + portraitMark;

/** YouTube refuses the two signs, as it fears for its pages. */
const withoutTags = (text: string) => text.replaceAll('<', '‹').replaceAll('>', '›');

export const toYoutubeDescription = (description: string) =>
  cutText(withoutTags(description), descriptionBytes, countBytes);

/** What the user has typed, as YouTube takes it. */
export const toYoutubeTexts = ({ title, description }: { title: string; description: string }) => ({
  title: cutTitle(withoutTags(title)),
  description: toYoutubeDescription(description),
});
