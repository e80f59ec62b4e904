import { Button } from 'antd';
import { useState } from 'react';
import { getFailureText } from 'services/api/failure-text';
import { $t } from 'services/i18n';
import type { OnboardingOptions } from 'services/onboarding';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { CheckboxInput, ListInput } from 'views/shared/inputs';
import { alertAsync, confirmAsync } from 'views/shared/modals';
import { ObsGenericSettingsForm } from '../ObsGenericSettingsForm';
import { ObsSettingsSection } from '../ObsSettingsSection';

async function changeLanguage(locale: string) {
  if (await confirmAsync($t('This action will restart the application. Continue?'))) {
    Services.I18nService.actions.setLocale(locale);
  }
}

function LanguageSettings() {
  const { locale, localeList } = Services.I18nService.state;
  return (
    <ObsSettingsSection>
      <ListInput
        label={$t('Language')}
        options={localeList}
        value={locale}
        onChange={changeLanguage}
      />
    </ObsSettingsSection>
  );
}

async function restartTallylines() {
  try {
    if (!(await Services.TallylinesService.actions.return.restartSession())) return;
    await alertAsync($t('Tallylines session has been successfully restarted!'));
  } catch (failure) {
    console.error('The Tallylines session was not restarted:', getFailureText(failure));
  }
}

const startOnboarding = (options: Partial<OnboardingOptions>) =>
  Services.OnboardingService.actions.start(options);

function importFromObs() {
  Services.OnboardingService.actions.setImport('obs');
  startOnboarding({ isImport: true });
}

function HardwareAccelerationInput() {
  const { SettingsService } = Services;
  const [isDisabled, setIsDisabled] = useState(() =>
    SettingsService.isHardwareAccelerationDisabled(),
  );
  async function change(disabled: boolean) {
    try {
      await SettingsService.actions.return.setHardwareAccelerationDisabled(disabled);
      setIsDisabled(disabled);
    } catch (failure) {
      console.error('Error setting hardware acceleration', getFailureText(failure));
    }
  }
  return (
    <CheckboxInput
      name="disable_ha"
      label={$t('Disable hardware acceleration (requires restart)')}
      value={isDisabled}
      onChange={change}
    />
  );
}

function ExtraSettings() {
  const { CustomizationService, RecordingModeService, UserService } = Services;
  const { updateStreamInfoOnLive } = useRealmObject(CustomizationService.state);
  const { platform, isRecordingModeEnabled } = useStoreState(() => ({
    platform: UserService.platformType,
    isRecordingModeEnabled: RecordingModeService.views.isRecordingModeEnabled,
  }));
  return (
    <>
      <ObsSettingsSection>
        {platform && platform !== 'facebook' && platform !== 'youtube' && (
          <CheckboxInput
            name="stream_info_udpate"
            label={$t('Confirm stream title and game before going live')}
            value={updateStreamInfoOnLive}
            onChange={confirms => CustomizationService.actions.setUpdateStreamInfoOnLive(confirms)}
          />
        )}
        <HardwareAccelerationInput />
        <CheckboxInput
          label={$t('Disable live streaming features (Recording Only mode)')}
          value={isRecordingModeEnabled}
          onChange={enabled => RecordingModeService.actions.setRecordingMode(enabled)}
        />
        <div className="actions">
          <Button onClick={restartTallylines}>{$t('Restart Tallylines')}</Button>
        </div>
      </ObsSettingsSection>
      <ObsSettingsSection>
        <div className="actions">
          <Button onClick={() => startOnboarding({ isHardware: true })}>
            {$t('Configure Default Devices')}
          </Button>
          <Button onClick={importFromObs}>{$t('OBS Import')}</Button>
        </div>
      </ObsSettingsSection>
    </>
  );
}

export const GeneralSettings = () => (
  <>
    <LanguageSettings />
    <ExtraSettings />
    <ObsGenericSettingsForm />
  </>
);
