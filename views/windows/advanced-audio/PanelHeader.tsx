import cx from 'classnames';
import type { ComponentProps } from 'react';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { IconButton } from 'views/shared/IconButton';
import { SliderInput } from 'views/shared/inputs';
import { HelpMark } from 'views/shared/inputs/HelpMark';
import styles from './AdvancedAudio.module.css';
import { TrackToggles } from './TrackToggles';
import { useAudioSource } from './use-audio-source';

type TogglesProps = ComponentProps<typeof TrackToggles>;

function TrackGroup({ tooltip, ...toggles }: TogglesProps & { tooltip: string }) {
  return (
    <div className={styles.trackGroup}>
      <span>
        {toggles.label}
        <HelpMark tooltip={tooltip} />
      </span>
      <TrackToggles {...toggles} />
    </div>
  );
}

/** Those that reach an output. Where everything goes to one track, there is nothing to choose. */
function Tracks(props: Pick<TogglesProps, 'mask' | 'onChange'>) {
  const { isAdvanced, hasVodTrack, streamed, recorded } = useStoreState(() => {
    const { views } = Services.SettingsService;
    return {
      isAdvanced: views.isAdvancedOutput,
      hasVodTrack: views.vodTrackEnabled,
      streamed: views.vodTrackEnabled ? [views.streamTrack, views.vodTrack] : [views.streamTrack],
      recorded: views.recordingTracks,
    };
  });
  return (
    <>
      {(isAdvanced || hasVodTrack) && (
        <TrackGroup
          {...props}
          label={hasVodTrack ? $t('Stream Tracks') : $t('Stream Track')}
          tooltip={$t('Designates if this source is audible in your live broadcast')}
          tracks={streamed}
        />
      )}
      {isAdvanced && (
        <TrackGroup
          {...props}
          label={$t('Rec. Tracks')}
          tooltip={$t('Designates if this source is audible in your recorded track(s)')}
          tracks={recorded}
        />
      )}
    </>
  );
}

interface PanelHeaderProps {
  sourceId: string;
  isOpen: boolean;
  onToggle: () => void;
}

/** One line for a source. All of it that is no other control opens and closes the form below. */
export function PanelHeader({ sourceId, isOpen, onToggle }: PanelHeaderProps) {
  const { source, change } = useAudioSource(sourceId);
  if (!source) return null;
  const { name, muted, mixerHidden, fader, audioMixers } = source;
  const { actions } = Services.EditorCommandsService;

  return (
    <div className={styles.header}>
      <button type="button" className={styles.opener} aria-expanded={isOpen} onClick={onToggle}>
        <i className="icon-down" aria-hidden />
        <span title={name}>{name}</span>
      </button>
      <div className={styles.controls}>
        <IconButton
          icon={muted ? 'icon-mute' : 'icon-audio'}
          title={muted ? $t('Unmute') : $t('Mute')}
          className={cx(styles.icon, { [styles.muted]: muted })}
          onClick={() => actions.executeCommand('MuteSourceCommand', sourceId)}
        />
        <div className={styles.fader}>
          <SliderInput
            nowrap
            uncontrolled
            hasNumberInput
            slimNumberInput
            aria-label={$t('Volume')}
            min={0}
            max={100}
            value={Math.round(fader.deflection * 100)}
            onChange={value =>
              actions.executeCommand('SetDeflectionCommand', sourceId, value / 100)
            }
          />
        </div>
        <IconButton
          icon={mixerHidden ? 'icon-hide' : 'icon-view'}
          title={mixerHidden ? $t('Show in Mixer') : $t('Hide in Mixer')}
          className={styles.icon}
          onClick={() => change({ mixerHidden: !mixerHidden })}
        />
        <Tracks mask={audioMixers} onChange={mask => change({ audioMixers: mask })} />
      </div>
    </div>
  );
}
