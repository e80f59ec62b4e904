import cx from 'classnames';
import { $t } from 'services/i18n';
import { EStreamingState } from 'services/streaming';
import { useElapsedTime } from 'views/hooks/timing';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { IconButton } from 'views/shared/IconButton';
import { useController } from 'views/store';
import styles from './LiveDock.module.css';
import { LiveDockContext } from './live-dock-controller';
import { ShareStreamLink } from './ShareStreamLink';

function ElapsedTime() {
  const text = useElapsedTime(useController(LiveDockContext).askForStreamTime, 200);
  return <span role="timer">{text}</span>;
}

/** The stream's status and its viewers. */
export function DockHeader() {
  const dock = useController(LiveDockContext);
  const { hideViewerCount } = useRealmObject(Services.CustomizationService.state);
  const { isStreaming, isLive, liveText, viewers } = useStoreState(() => ({
    isStreaming: dock.isStreaming,
    isLive: dock.streamingStatus === EStreamingState.Live,
    liveText: dock.liveText,
    viewers: dock.currentViewers,
  }));
  return (
    <div className={styles.row}>
      <div className={styles.status}>
        <span className={cx(styles.dot, { [styles.onAir]: isStreaming })} />
        <strong>{liveText}</strong>
        {isLive && <ElapsedTime />}
      </div>
      <button type="button" className={cx('link', styles.viewers)} onClick={dock.toggleViewerCount}>
        <i className={hideViewerCount ? 'icon-hide' : 'icon-view'} aria-hidden />
        {hideViewerCount ? $t('Viewers Hidden') : $t('%{viewers} viewers', { viewers })}
      </button>
    </div>
  );
}

/** What the user's platform offers now. */
export function DockTools() {
  const dock = useController(LiveDockContext);
  const shown = useStoreState(() => ({
    edit: dock.canEditChannelInfo,
    streamPage: dock.hasStreamPage,
    share: dock.isStreaming,
    dashboard: dock.hasDashboard,
    refresh: dock.canRefreshChat,
  }));
  return (
    <div className={styles.row}>
      <div className={styles.tools}>
        {shown.edit && (
          <IconButton
            icon="icon-edit"
            title={$t('Edit your stream title and description')}
            onClick={dock.showEditStreamInfo}
          />
        )}
        {shown.streamPage && (
          <IconButton
            icon="icon-studio"
            title={$t('View your live stream in a web browser')}
            onClick={dock.openPlatformStream}
          />
        )}
        {shown.share && <ShareStreamLink />}
        {shown.dashboard && (
          <IconButton
            icon="icon-settings"
            title={$t('Go to Live Dashboard')}
            onClick={dock.openPlatformDash}
          />
        )}
      </div>
      {shown.refresh && (
        <button type="button" className="link" onClick={dock.refreshChat}>
          {$t('Refresh Chat')}
        </button>
      )}
    </div>
  );
}
