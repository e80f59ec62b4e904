import { Button } from 'antd';
import { useEffect, useState } from 'react';
import { $t } from 'services/i18n';
import type { Projection } from 'services/projector';
import { getStartRecord } from 'shell/client/ipc';
import { useSubscription } from 'views/hooks/timing';
import { useStoreState } from 'views/hooks/use-store-state';
import { useOneOffWindowParams } from 'views/hooks/use-window-params';
import { Services } from 'views/services';
import Display from 'views/shared/Display';
import { Scrollable } from 'views/shared/Scrollable';
import styles from './Projector.module.css';

/** One button for each display, also for one that is plugged in later. */
function DisplayButtons({ onChoose }: { onChoose: (displayId: number) => void }) {
  const [displays, setDisplays] = useState(() => Services.WindowsService.getDisplays());
  useSubscription(Services.WindowsService.displaysChanged, setDisplays);
  return (
    <Scrollable horizontal className={styles.bar}>
      <div className={styles.buttons}>
        {displays.map(({ id, bounds: { width, height } }, index) => (
          <Button key={id} onClick={() => onChoose(id)}>
            {$t('Fullscreen Display %{number}: %{size}', {
              number: index + 1,
              size: `${width}x${height}`,
            })}
          </Button>
        ))}
      </div>
    </Scrollable>
  );
}

/** A source, a scene or an output in a window of its own, or on the whole of a display. */
export default function Projector() {
  const { ProjectorService, WindowsService } = Services;
  const { windowId } = getStartRecord();
  const { sourceId, renderingMode } = useOneOffWindowParams<Projection>();
  const isFullScreen = useStoreState(() => WindowsService.state[windowId]?.isFullScreen);

  useEffect(() => {
    if (!isFullScreen) return;
    const leave = ({ key }: KeyboardEvent) => {
      if (key === 'Escape') Services.ProjectorService.actions.leaveFullScreen(windowId);
    };
    addEventListener('keydown', leave);
    return () => removeEventListener('keydown', leave);
  }, [isFullScreen, windowId]);

  return (
    // The audience is never shown a menu.
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps the event from the window
    <div className={styles.projector} onContextMenu={event => event.stopPropagation()}>
      {!isFullScreen && (
        <DisplayButtons onChoose={id => ProjectorService.actions.enterFullScreen(windowId, id)} />
      )}
      <div className={styles.picture}>
        <Display sourceId={sourceId ?? undefined} renderingMode={renderingMode} isForAudience />
      </div>
    </div>
  );
}
