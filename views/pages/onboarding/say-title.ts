export const titleId = 'step-title';

/**
 * The button that led here is gone, and the focus with it. A screen reader says the title. Orca would be
 * silent if that had the focus itself, as it has already gone there from the lost button.
 */
export function sayTitle(step?: HTMLElement | null) {
  const title = step?.querySelector('h1');
  if (title) title.id = titleId;
  step?.focus({ preventScroll: true });
}
