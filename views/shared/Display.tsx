import { type CSSProperties, type MouseEventHandler, useEffect, useRef } from 'react';
import type { CanvasDisplay } from 'services/video';
import { Display as EngineDisplay } from 'services/video/display';
import type { Area } from 'util/rect';
import { v4 as uuid } from 'uuid';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { Services } from 'views/services';

interface DisplayProps {
  /** One source, scene or transition; without it, the canvas of `type`. */
  sourceId?: string;
  type?: CanvasDisplay;
  /** 0 the canvas itself, 1 what is streamed, 2 what is recorded. */
  renderingMode?: number;
  /** Border around the picture, in device pixels. */
  paddingSize?: number;
  /** Marks for editing are drawn over the picture. */
  drawUI?: boolean;
  /** As fine as the canvas, and between black margins in every theme. */
  isForAudience?: boolean;
  clickHandler?: MouseEventHandler<HTMLDivElement>;
  /** Told where in its element the picture is drawn, in device pixels. */
  onOutputResize?: (region: Area) => void;
  id?: string;
  style?: CSSProperties;
}

const black = { r: 0, g: 0, b: 0 };

/** Gives a picture of the engine its place in a view. */
export default function Display(props: DisplayProps) {
  const {
    sourceId,
    type = 'horizontal',
    renderingMode = 0,
    paddingSize = 0,
    drawUI = false,
    isForAudience = false,
  } = props;
  const element = useRef<HTMLDivElement>(null);
  const display = useRef<EngineDisplay>(null);
  const theme = useRealmObject(Services.CustomizationService.state);
  const displayBackground = isForAudience ? black : theme.displayBackground;
  const latest = useRef({ ...props, displayBackground });
  latest.current = { ...props, displayBackground };

  useEffect(() => {
    const created = new EngineDisplay(uuid(), {
      ...{ sourceId, type, renderingMode, paddingSize },
      hasFullDetail: isForAudience,
      paddingColor: latest.current.displayBackground,
    });
    created.setShoulddrawUI(drawUI);
    created.onOutputResize(region => latest.current.onOutputResize?.(region));
    created.trackElement(element.current!);
    display.current = created;
    return () => created.destroy();
  }, [sourceId, type, renderingMode, paddingSize, drawUI, isForAudience]);

  useEffect(() => {
    display.current?.setPaddingColor(displayBackground);
  }, [displayBackground]);

  // Seen until the first picture is there.
  const background = isForAudience ? 'black' : 'var(--section)';
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a picture whose owner may take clicks
    // biome-ignore lint/a11y/useKeyWithClickEvents: keys are the owner's
    <div
      id={props.id}
      ref={element}
      className="display"
      style={{ flexGrow: 1, height: '100%', background, ...props.style }}
      onClick={props.clickHandler}
    />
  );
}
