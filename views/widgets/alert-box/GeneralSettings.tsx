import { $t } from 'services/i18n';
import { CheckboxInput, InputWrapper, SliderInput, SwitchInput } from 'views/shared/inputs';
import { Panel } from '../window/panels';
import { useAlertBox } from './alert-box-module';
import { Info } from './Info';

/** Each alert waits until the user approves it. */
const unlimited = -1;

function AdvancedSettingsPanel() {
  const { bindGeneral: bind, updateSettings } = useAlertBox();
  const moderation = bind.moderation_delay;
  const isUnlimited = moderation.value === unlimited;
  // A slider hands in its waiting edit when it goes, which must not undo the tick.
  const setDelay = (delay: number) =>
    bind.moderation_delay.value !== unlimited && moderation.onChange(delay);
  return (
    <Panel title={$t('Advanced')}>
      <SwitchInput {...bind.interrupt_mode} />
      {bind.interrupt_mode.value && <SliderInput {...bind.interrupt_mode_delay} debounce={500} />}
      <InputWrapper label={moderation.label}>
        {!isUnlimited && (
          <SliderInput {...moderation} onChange={setDelay} min={0} debounce={500} nowrap />
        )}
        <CheckboxInput
          label={$t('Use unlimited delay')}
          tooltip={$t(
            'This applies to all alerts. If enabled all alerts need to be approved manually.',
          )}
          value={isUnlimited}
          onChange={isOn => updateSettings({ moderation_delay: isOn ? unlimited : 0 })}
        />
      </InputWrapper>
    </Panel>
  );
}

export function GeneralSettings() {
  const { bindGeneral: bind, switchToLegacyAlertbox } = useAlertBox();
  return (
    <>
      <SliderInput {...bind.alert_delay} min={0} debounce={500} />
      <Info
        message={$t('Looking for the old AlertBox settings?')}
        onClick={switchToLegacyAlertbox}
      />
      <AdvancedSettingsPanel />
    </>
  );
}
