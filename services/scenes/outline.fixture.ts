import type { Scene } from './scene';

/** A scene's nodes in a line: behind a dot for each folder around them, and vertical ones in capitals. */
export const outline = (scene: Scene) =>
  scene
    .getNodes()
    .map(node => {
      const name = node.display === 'vertical' ? node.name.toUpperCase() : node.name;
      return '.'.repeat(node.getPath().length - 1) + name;
    })
    .join(' ');
