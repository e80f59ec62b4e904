/** Of the last release that has something to tell. */
export const notes = {
  title: 'The first release',
  version: '0.1',
  notes: [
    'Put scenes together from games, screens, cameras, pictures, videos, texts and widgets, and arrange them with the mouse.',
    'Go live on several platforms at once, also with a second, vertical picture.',
    'Record with markers, keep replays, and make a reel of the best moments in the Highlighter.',
    'Read chat and events beside the editor or over your game, and bring guests on screen.',
    'Dress your stream with overlays and alerts from the library, and add apps from the App Store.',
    'With an account, your scenes are on every computer where you log in.',
  ],
};
