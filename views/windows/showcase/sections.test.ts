/*
 * Checks what the showcase lists and what its search chooses, running the catalogue and the
 * sections on a started studio fixture. `show` reduces the sections to an object of titles and
 * tile names, so one comparison covers grouping, the order of tiles and the absence of empty
 * sections. The tests vary the circumstances, the linked platforms or the search text, with
 * `usual` as the common starting point.
 */
import { startStudio } from 'services/scenes/studio.fixture';
import { beforeAll, expect, test } from 'vitest';
import type { Circumstances } from './catalogue';
import type { Offer, Tab } from './sections';

/**
 * Only the types are named here. The modules are imported in `beforeAll`, once `startStudio` has
 * finished, so no test may use them while it is being declared.
 */
let catalogue: typeof import('./catalogue');
let sections: typeof import('./sections');

beforeAll(async () => {
  await startStudio();
  catalogue = await import('./catalogue');
  sections = await import('./sections');
});

/**
 * Three of these types are held back by the other values: `text_ft2_source` needs macOS,
 * `mediasoupconnector` needs guests, and `scene` needs more than one scene.
 */
const usual: Circumstances = {
  types: [
    ...['image_source', 'ffmpeg_source', 'text_ft2_source', 'monitor_capture', 'game_capture'],
    ...['screen_capture', 'mediasoupconnector', 'scene'],
  ],
  isMac: false,
  hasGuests: false,
  sceneCount: 1,
  designerMode: false,
};

const app = { key: 'app_source', name: 'Clock', description: '' };

/** The names on the tiles, by the title of their section. */
function show(tab: Tab, offer: Partial<Offer>, searchText = '') {
  // `offer` is spread last, so a test replaces just the parts it passes. The titles within a tab
  // must differ, because `fromEntries` keeps only the last of two equal ones.
  const whole = { sources: catalogue.offerSources(usual), widgets: null, apps: [], ...offer };
  return Object.fromEntries(
    sections
      .getSections(whole, tab, searchText)
      .map(({ title, tiles }) => [title, tiles?.map(({ name }) => name).join(', ') ?? 'log in']),
  );
}

test('some sources are offered only where they are of use', () => {
  // Game Capture and Media File occur twice because the essentials are picked from the same
  // sources that fill the categories. Video and Audio is missing because it would be empty.
  expect(show('all', {})).toEqual({
    Essentials: 'Game Capture, Media File',
    'Capture Sources': 'Display Capture, Game Capture, Screen Capture',
    Media: 'Image, Media File, Instant Replay',
    Widgets: 'log in',
  });
  // Meets each condition at once; two scenes are the smallest number that lets Scene through.
  // Capture Sources is left out of the comparison, which `toMatchObject` allows.
  const all = { ...usual, isMac: true, hasGuests: true, sceneCount: 2, designerMode: true };
  expect(show('general', { sources: catalogue.offerSources(all) })).toMatchObject({
    'Video and Audio': 'Pairview',
    Media: 'Image, Media File, Text (FreeType 2), Scene, Instant Replay, Custom Icon',
  });
});

test('widgets are those of the linked platforms, in the words of the primary one', () => {
  const widgets = catalogue.offerWidgets('facebook', ['facebook']);
  // Except for the essentials, which follow a fixed list, the tiles are sorted by key and not by
  // name. That is how Tip Ticker can precede Sponsor Banner.
  expect(show('widgets', { widgets })).toEqual({
    Essentials: 'Alert Box, Chat Box, Event List, Viewer Count, Tallyline',
    Interactive: 'Media Share, Poll, Spin Wheel, Stream Boss, The Jar',
    Goals: 'Quillmarch Charity Donation Goal, Tip Goal, Follower Goal, Stars Goal, Supporter Goal',
    Flair: 'Custom Widget, Tip Ticker, Sponsor Banner',
  });
  // Event List and Viewer Count are missing here, as they count as essential on the Widgets tab
  // only.
  expect(show('all', { widgets }).Essentials).toBe(
    'Game Capture, Media File, Alert Box, Chat Box, Tallyline',
  );
  expect(
    show('widgets', { widgets: catalogue.offerWidgets('youtube', ['youtube']) }).Goals,
  ).toContain('Subscription Goal, Member Goal, Superchat Goal');
});

test.each([
  ['window', 'Screen Capture'],
  ['screen', 'Screen Capture'],
  ['text', 'Text (GDI+)'],
  ['image', 'Image'],
  ['picture', 'Image'],
  ['media', 'Media File'],
  ['nothing like it', undefined],
])('"%s" chooses %s', (text, name) => {
  // 'media' finds Media File by the beginning of its name. 'window' and 'picture' don't begin the
  // names they choose, so those come from the ranked search.
  const types = ['slideshow', 'browser_source', 'image_source', 'text_gdiplus', 'screen_capture'];
  const sources = catalogue.offerSources({ ...usual, types: [...types, 'ffmpeg_source'] });
  const widgets = catalogue.offerWidgets('twitch', ['twitch']);
  expect(sections.findBest({ sources, widgets, apps: [app] }, 'all', text)?.name).toBe(name);
});

test('the search finds late words, forgives slips and missing accents, and leaves apps to their tab', () => {
  const tipGoal = { key: 'TipGoal', name: 'Bağış hedefi', description: '' };
  expect(catalogue.search([app, tipGoal], 'bagis')).toEqual([tipGoal]);
  const offer = { apps: [app] };
  // The app is offered but has no section, since the All tab drops apps as soon as there is text.
  // Widgets that are null aren't searched, so the request to log in remains.
  expect(show('all', offer, 'monitor')).toEqual({
    'Capture Sources': 'Display Capture, Screen Capture',
    Widgets: 'log in',
  });
  expect(show('general', offer, 'instnt')).toEqual({ Media: 'Instant Replay' });
  // Clock has nothing in common with 'monitor', yet stays on the Apps tab, where the text has no
  // effect.
  expect([show('all', offer).Apps, show('apps', offer, 'monitor').Apps]).toEqual([
    'Clock',
    'Clock',
  ]);
});
