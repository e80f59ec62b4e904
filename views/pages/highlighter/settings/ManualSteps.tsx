import { Button } from 'antd';
import { useState } from 'react';
import { SUPPORTED_FILE_TYPES } from 'services/highlighter/constants';
import type { DescribedHotkey, KeyBinding } from 'services/hotkeys/records';
import { $t } from 'services/i18n';
import { usePromise } from 'views/hooks/timing';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { SliderInput } from 'views/shared/inputs';
import { HotkeyBinding } from 'views/shared/inputs/HotkeyBinding';
import styles from './SettingsView.module.css';

const completedStepHeading = (title: string) => <h3>{title}</h3>;

const incompleteStepHeading = (title: string) => (
  <h3>
    <i className="icon-information" role="img" aria-label={$t('Not done yet')} />
    {title}
  </h3>
);

function ReplayBufferStep() {
  const { SettingsService } = Services;
  const { isRunningAlong, isReadable } = useStoreState(() => {
    const { Output, General } = SettingsService.views.values;
    return {
      isRunningAlong:
        Output.RecRB && General.ReplayBufferWhileStreaming && !General.KeepReplayBufferStreamStops,
      isReadable: SUPPORTED_FILE_TYPES.includes(String(Output.RecFormat)),
    };
  });
  if (isRunningAlong && isReadable) return null;

  function configure() {
    SettingsService.actions.setSettingsPatch({
      General: { ReplayBufferWhileStreaming: true, KeepReplayBufferStreamStops: false },
      Output: { RecRB: true },
    });
    if (!isReadable) SettingsService.actions.setSettingsPatch({ Output: { RecFormat: 'mp4' } });
  }

  return (
    <div className={styles.step}>
      {incompleteStepHeading($t('Configure the replay buffer'))}
      <Button onClick={configure}>{$t('Configure')}</Button>
    </div>
  );
}

/** A new key is kept at once. */
function HotkeyStep() {
  const { actions } = Services.HotkeysService;
  const [hotkey, setHotkey] = useState<DescribedHotkey>();
  usePromise(
    () => actions.return.getGeneralHotkeyByName('SAVE_REPLAY'),
    answer => answer.then(setHotkey),
  );

  function bind(binding: KeyBinding) {
    const edited = { ...hotkey!, bindings: [binding, ...hotkey!.bindings.slice(1)] };
    setHotkey(edited);
    actions.applyGeneralHotkey(edited);
  }

  const heading = hotkey?.bindings.length ? completedStepHeading : incompleteStepHeading;
  return (
    <div className={styles.step}>
      {heading($t('Set a hotkey to capture replays'))}
      {hotkey && (
        <HotkeyBinding
          hotkey={hotkey}
          binding={hotkey.bindings[0] ?? null}
          showLabel={false}
          style={{ width: '100%', margin: 0 }}
          onBind={bind}
        />
      )}
    </div>
  );
}

function DurationStep() {
  const { SettingsService } = Services;
  const seconds = useStoreState(() => SettingsService.views.values.Output.RecRBTime as number);
  const title = $t('Adjust replay duration');
  return (
    <div className={styles.step}>
      {completedStepHeading(title)}
      <SliderInput
        nowrap
        name="replayDuration"
        aria-label={title}
        min={1}
        max={120}
        step={1}
        debounce={200}
        tooltipPlacement="top"
        tipFormatter={value => `${value}s`}
        value={seconds}
        onChange={RecRBTime => SettingsService.actions.setSettingsPatch({ Output: { RecRBTime } })}
      />
    </div>
  );
}

/** What it takes to save replays with a key during a stream. */
export function ManualSteps() {
  const isStreaming = useStoreState(() => Services.StreamingService.views.isStreaming);
  return (
    <div className={styles.steps}>
      {isStreaming ? (
        <div className={styles.step}>
          {$t('End your stream to change the Hotkey or the replay duration.')}
        </div>
      ) : (
        <>
          <ReplayBufferStep />
          <HotkeyStep />
          <DurationStep />
        </>
      )}
    </div>
  );
}
