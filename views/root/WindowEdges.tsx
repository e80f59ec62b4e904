import { useMaximized } from './maximized';
import styles from './WindowEdges.module.css';
import { dragEdge, type Edge } from './window-drag';

const edges: Edge[] = ['n', 'e', 's', 'w', 'ne', 'nw', 'se', 'sw'];

/**
 * A frameless window is resized by these strips along its edges. An outline tells it from a window
 * of the same colours below.
 */
export function WindowEdges({ outlined = false }: { outlined?: boolean }) {
  if (useMaximized()) return null;
  return (
    <>
      {outlined && <div className={styles.outline} />}
      {edges.map(edge => (
        <div
          key={edge}
          className={`${styles.edge} ${styles[edge]}`}
          onPointerDown={dragEdge(edge)}
        />
      ))}
    </>
  );
}
