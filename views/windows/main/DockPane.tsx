/*
 * Shows the live dock in a resizable pane and keeps its stored width within what the window
 * allows. The width comes from the settings through fitDock, unless a drag is under way, when the
 * dragged value wins. Both a release and a change of bounds write back to the settings.
 */
import { type CSSProperties, useEffect, useState } from 'react';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { NamedView } from 'views/registry/NamedView';
import { ResizeBar } from 'views/root/ResizeBar';
import { Services } from 'views/services';
import styles from './Contents.module.css';
import { fitDock } from './dock-width';

const settleTime = 200;

const storeWidth = (livedockSize: number) =>
  Services.CustomizationService.actions.return.setSettings({ livedockSize });

/** The live dock with its bar. It finds its width in `--dock-width`, also while the bar moves. */
export function DockPane(props: { windowWidth: number; minEditorWidth: number }) {
  const { leftDock, livedockCollapsed, livedockSize } = useRealmObject(
    Services.CustomizationService.state,
  );
  const { min, max, width } = fitDock(livedockSize, props.windowWidth, props.minEditorWidth);
  const [dragged, setDragged] = useState<number | null>(null);
  const shown = dragged ?? width;

  // A stored 448 that is squeezed to 200 is saved as 200, but only after the width has held for
  // settleTime. Each further change restarts the timer, so resizing the window does not write at
  // every step.
  useEffect(() => {
    if (width === livedockSize) return;
    const timer = setTimeout(storeWidth, settleTime, width);
    return () => clearTimeout(timer);
  }, [width, livedockSize]);

  // The dragged value stays until the setting is stored, or the dock would jump back to its old
  // width. If another drag has changed it meanwhile, it is left alone.
  async function release(size: number) {
    setDragged(size);
    await storeWidth(size);
    setDragged(latest => (latest === size ? null : latest));
  }

  return (
    <ResizeBar
      position={leftDock ? 'left' : 'right'}
      reverse={leftDock}
      disabled={livedockCollapsed}
      className={styles.side}
      style={{ '--dock-width': `${shown}px` } as CSSProperties}
      {...{ value: shown, min, max }}
      onInput={setDragged}
      onResizestop={release}
    >
      <NamedView name="LiveDock" componentProps={{ onLeft: leftDock }} />
    </ResizeBar>
  );
}
