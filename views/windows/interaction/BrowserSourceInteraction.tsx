import { type KeyboardEvent, type MouseEvent, useEffect, useRef } from 'react';
import { $t } from 'services/i18n';
import type { Source } from 'services/sources';
import type { Point } from 'util/item-geometry';
import type { Area } from 'util/rect';
import { useChildWindowParams } from 'views/hooks/use-window-params';
import { Services } from 'views/services';
import Display from 'views/shared/Display';
import styles from './BrowserSourceInteraction.module.css';

/** They travel with the next other key. */
const modifierKeys = ['Control', 'Alt', 'Meta', 'Shift'];

/** Shows a web page of the scene, and hands it the user's mouse and keys. */
export default function BrowserSourceInteraction() {
  const sourceId = useChildWindowParams<string>('sourceId');
  const area = useRef<HTMLDivElement>(null);
  /** Where the picture is drawn, in device pixels. */
  const region = useRef<Area>({ x: 0, y: 0, width: 1, height: 1 });
  useEffect(() => area.current?.focus(), []);

  const getSource = () => Services.SourcesService.views.getSource(sourceId);

  /** The position is in pixels of the source. */
  function atPointer(event: MouseEvent, send: (source: Source, position: Point) => void) {
    const source = getSource();
    const { x, y, width, height } = region.current;
    if (!source || width === 0) return;
    const { left, top } = event.currentTarget.getBoundingClientRect();
    send(source, {
      x: (((event.clientX - left) * devicePixelRatio - x) / width) * source.width,
      y: (((event.clientY - top) * devicePixelRatio - y) / height) * source.height,
    });
  }

  const click = (event: MouseEvent) =>
    atPointer(event, (source, at) => source.mouseClick(event.button, at, event.type === 'mouseup'));

  function press(event: KeyboardEvent) {
    // Tab goes to the next field of the page, not of this window.
    event.preventDefault();
    const { key, keyCode, altKey: alt, ctrlKey: ctrl, shiftKey: shift } = event;
    if (modifierKeys.includes(key)) return;
    getSource()?.keyInput(key, keyCode, event.type === 'keyup', { alt, ctrl, shift });
  }

  return (
    <div
      ref={area}
      role="application"
      aria-label={$t('Interact')}
      className={styles.area}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: it takes the keys for the page
      tabIndex={0}
      // The page must hear of the release, also when that happens outside the window.
      onPointerDown={event => event.currentTarget.setPointerCapture(event.pointerId)}
      onMouseDown={click}
      onMouseUp={click}
      onMouseMove={event =>
        atPointer(event, (source, at) => at.x >= 0 && at.y >= 0 && source.mouseMove(at))
      }
      onWheel={event =>
        atPointer(event, (source, at) =>
          source.mouseWheel(at, { x: event.deltaX, y: event.deltaY }),
        )
      }
      onContextMenu={event => event.stopPropagation()}
      onKeyDown={press}
      onKeyUp={press}
    >
      <Display
        sourceId={sourceId}
        onOutputResize={drawn => {
          region.current = drawn;
        }}
      />
    </div>
  );
}
