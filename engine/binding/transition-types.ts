/*
 * Holds a fixed table of the transition types with the properties that each one offers, and looks
 * a type up in it by id. The lookup gives a type for every string, so callers need no branch for a
 * missing one.
 */
import type { ObjectType } from './configured-object';
import { colour, file, list, slider } from './properties';

/**
 * One object shared by the swipe, slide and wipe entries: a change here reaches all three.
 */
const direction = list('direction', 'Direction', 'left', [
  { name: 'Left', value: 'left' },
  { name: 'Right', value: 'right' },
  { name: 'Up', value: 'up' },
  { name: 'Down', value: 'down' },
]);

/**
 * Has its own name because the lookup falls back on it: an unlisted id yields this very object,
 * whose id is `cut_transition`, not the one asked for.
 */
const cut: ObjectType = { id: 'cut_transition', properties: [] };

/**
 * The first entry with a matching id wins, so a second one with the same id would never be found.
 */
const types: ObjectType[] = [
  cut,
  { id: 'fade_transition', properties: [] },
  { id: 'swipe_transition', properties: [direction] },
  { id: 'slide_transition', properties: [direction] },
  { id: 'wipe_transition', properties: [direction] },
  {
    id: 'fade_to_color_transition',
    properties: [
      colour('color', 'Color', 0xff000000),
      slider('switch_point', 'Peak Color Point', 50, [0, 100, 1]),
    ],
  },
  {
    id: 'obs_stinger_transition',
    properties: [
      file('path', 'Video File', 'Video Files (*.mp4 *.ts *.mov *.flv *.mkv *.avi *.gif *.webm)'),
      // When the scenes change places under the picture of the file.
      slider('transition_point', 'Transition Point (milliseconds)', 0, [0, 120_000, 1]),
    ],
  },
  { id: 'motion_transition', properties: [] },
  { id: 'shuffle_transition', properties: [] },
];

/** What isn't known is a cut. */
export const findTransitionType = (id: string): ObjectType =>
  types.find(type => type.id === id) ?? cut;
