import { useMaximized } from './maximized';
import styles from './WindowEdges.module.css';
import { dragEdge, type Edge } from './window-drag';

const edges: Edge[] = ['n', 'e', 's', 'w', 'ne', 'nw', 'se', 'sw'];

/** A frameless window is resized by these strips along its edges. */
export function WindowEdges() {
  if (useMaximized()) return null;
  return edges.map(edge => (
    <div key={edge} className={`${styles.edge} ${styles[edge]}`} onPointerDown={dragEdge(edge)} />
  ));
}
