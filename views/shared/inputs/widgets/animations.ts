export type AnimationFilter = 'in' | 'out' | 'text';

const sides = ['Down', 'Left', 'Right', 'Up'];

/** The ways in which each movement can go. */
const movements = {
  Bounce: ['', ...sides],
  Fade: ['', ...sides.flatMap(side => [side, `${side} Big`])],
  Flip: ['X', 'Y'],
  'Light Speed': [''],
  Roll: [''],
  Rotate: ['', 'Down Left', 'Down Right', 'Up Left', 'Up Right'],
  Slide: sides,
  Zoom: ['', ...sides],
};

const moving = (direction: string) =>
  Object.entries(movements).flatMap(([movement, ways]) =>
    ways.map(way => `${movement} ${direction} ${way}`.trim()),
  );

const labels: Record<AnimationFilter, string[]> = {
  text: ['Bounce', 'Pulse', 'Rubber Band', 'Tada', 'Wave', 'Wiggle', 'Wobble'],
  in: [...moving('In'), 'Flash', 'Rubberband', 'Shake', 'Swing', 'Jello', 'Hinge'],
  out: moving('Out'),
};

/** A widget's page knows "Fade In Up" as "fadeInUp". */
const toName = (label: string) =>
  label === 'Rubberband'
    ? 'rubberBand'
    : label[0].toLowerCase() + label.slice(1).replaceAll(' ', '');

/** English labels by the names that are stored. Without a filter, all. */
export function listAnimations(filter?: AnimationFilter): Record<string, string> {
  const listed = filter ? labels[filter] : Object.values(labels).flat();
  return Object.fromEntries(listed.map(label => [toName(label), label]));
}
