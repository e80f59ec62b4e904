import { useEffect, useRef } from 'react';
import { Display, type DisplayOptions } from 'services/video/display';
import { v4 as uuid } from 'uuid';
import { useOneOffWindowParams } from 'views/hooks/use-window-params';

/** The main canvas, in a window that lies over the page of the app that has asked for it. */
export default function PlatformAppDisplay() {
  const options = useOneOffWindowParams<DisplayOptions>();
  const element = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const display = new Display(uuid(), options);
    display.setShoulddrawUI(false);
    display.trackElement(element.current!);
    return () => display.destroy();
  }, [options]);
  return <div ref={element} style={{ height: '100%' }} />;
}
