/** A canvas has this width until its first picture gives it another. */
const emptyCanvasWidth = 300;

/** In the main window: the lists, the mixer, the footer and the preview's first picture are there. */
export const isEditorUsable = `Boolean(
  document.querySelector('[data-slot="3"] [role=treeitem]') &&
  document.querySelector('[data-slot="4"] button') &&
  document.querySelector('[data-slot="5"] button') &&
  document.querySelector('footer button') &&
  (document.querySelector('#horizontal-display canvas')?.width ?? ${emptyCanvasWidth}) !== ${emptyCanvasWidth}
)`;
