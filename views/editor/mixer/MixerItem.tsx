/*
 * Renders the mixer row of one audio source and sends its changes out as editor commands. Name and
 * mute state come from the sources' state, deflection and dB from the audio state, and one store
 * selector joins them. The fader and the mute button pass the source's id to a command, and the
 * row shows the outcome once the store changes.
 */
import cx from 'classnames';
import { memo } from 'react';
import { $t } from 'services/i18n';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { IconButton } from 'views/shared/IconButton';
import { SliderInput } from 'views/shared/inputs/SliderInput';
import { EditMenu } from '../menus/edit-menu';
import styles from './MixerItem.module.css';
import { type MeterProps, MixerVolmeter } from './MixerVolmeter';

/** One source in the mixer: its name, level, meter and fader. */
export const MixerItem = memo(({ audioSourceId, volmetersEnabled }: MeterProps) => {
  const { AudioService, CustomizationService, EditorCommandsService, SourcesService } = Services;
  const { performanceMode } = useRealmObject(CustomizationService.state);
  const source = useStoreState(() => {
    const record = AudioService.state.audioSources[audioSourceId];
    // A source missing here still gets its row, without a name and not muted; only a missing audio
    // record leaves the selector without a result.
    const { name, muted } = SourcesService.state.sources[audioSourceId] ?? {};
    return record && { name, muted, ...record.fader };
  });
  // Stands below the hooks, so that they run in the same order whether or not the source is there.
  if (!source) return <div />;

  // The fader's position, deflection, runs from 0 to 1. At exactly 0 the row shows -Inf dB,
  // whatever db holds; else a db of -6.02 becomes -6.0 dB.
  const { name, muted, deflection, db } = source;
  const { executeCommand } = EditorCommandsService.actions;
  // The last steps of a move come after a pause, in which the source can go.
  const setDeflection = (value: number) =>
    AudioService.state.audioSources[audioSourceId] &&
    executeCommand('SetDeflectionCommand', audioSourceId, value);
  const showMenu = () =>
    new EditMenu({ selectedSourceId: audioSourceId, showAudioMixerMenu: true }).popup();
  // Where the GPU draws the meters, MixerVolmeter still puts its empty spacer in the row; in
  // performance mode even that is left out.
  return (
    <fieldset aria-label={name} className={cx(styles.item, { [styles.muted]: muted })}>
      <div className={styles.heading}>
        <span className={styles.name}>{name}</span>
        <span className={styles.level}>{deflection === 0 ? '-Inf' : db.toFixed(1)} dB</span>
      </div>
      {!performanceMode && <MixerVolmeter {...{ audioSourceId, volmetersEnabled }} />}
      <div className={styles.controls}>
        <div className={styles.fader}>
          <SliderInput
            aria-label={name}
            nowrap
            uncontrolled
            min={0}
            max={1}
            step={0.01}
            throttle={100}
            tooltipPlacement="bottom"
            value={deflection}
            onChange={setDeflection}
          />
        </div>
        <div className={styles.buttons}>
          <IconButton
            icon={muted ? 'icon-mute' : 'icon-audio'}
            title={muted ? $t('click to switch on') : $t('click to switch off')}
            className={styles.mute}
            onClick={() => executeCommand('MuteSourceCommand', audioSourceId)}
          />
          <IconButton
            icon="icon-settings"
            title={$t('Settings')}
            placement={false}
            aria-haspopup="menu"
            onClick={showMenu}
          />
        </div>
      </div>
    </fieldset>
  );
});
