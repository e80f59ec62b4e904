/** Of the last release that has something to tell. */
export const notes = {
  title: 'The first release',
  version: '0.1',
  notes: [
    'Put scenes together from colours, texts, pictures and videos, and arrange them with the mouse.',
  ],
};
