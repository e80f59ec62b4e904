import { Activity, memo, useEffect, useRef, useState } from 'react';
import type { HotkeySet } from 'services/hotkeys/records';
import { usePromise } from 'views/hooks/timing';
import { Services } from 'views/services';
import { PageFrame } from '../PageFrame';
import { readPageText } from './page-text';

interface PageScanProps {
  pages: string[];
  /** Gets the text of each page, in their order. */
  onRead: (texts: string[]) => void;
}

/**
 * Draws the pages out of sight to read them. In a hidden `Activity` no effect runs, so no page
 * suspends or starts anything. Keys that are typed meanwhile don't make it begin anew.
 */
export const PageScan = memo(({ pages, onRead }: PageScanProps) => {
  const holder = useRef<HTMLDivElement>(null);
  const [hotkeySet, setHotkeySet] = useState<HotkeySet>();
  usePromise(
    () => Services.HotkeysService.actions.return.getHotkeysSet(),
    answer => answer.then(setHotkeySet),
  );

  // React draws what is hidden when it has time, and tells nobody.
  useEffect(() => {
    const element = holder.current!;
    const observer = new MutationObserver(() => {
      const frames = [...element.children];
      if (frames.length === pages.length) onRead(frames.map(frame => readPageText(frame).text));
    });
    observer.observe(element, { childList: true });
    return () => observer.disconnect();
  }, [pages, onRead]);

  return (
    <div ref={holder} hidden>
      {hotkeySet && (
        <Activity mode="hidden">
          {pages.map(page => (
            <PageFrame key={page} page={page} scanning globalSearchStr="" hotkeySet={hotkeySet} />
          ))}
        </Activity>
      )}
    </div>
  );
});
