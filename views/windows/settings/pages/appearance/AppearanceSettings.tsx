import { Button } from 'antd';
import { ffzSettingsWindow } from 'services/chat/ffz-window';
import { $t } from 'services/i18n';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { CheckboxInput, createBinding, ListInput, SliderInput } from 'views/shared/inputs';
import { ObsSettingsSection } from '../../ObsSettingsSection';
import styles from './Appearance.module.css';
import { NavigationSettings } from './NavigationSettings';

const showFfzSettings = () =>
  Services.WindowsService.actions.createOneOffWindow(...ffzSettingsWindow());

/** The theme, the chat, the side navigation, and how items are selected. */
export function AppearanceSettings() {
  const { CustomizationService, UserService } = Services;
  const preferences = useRealmObject(CustomizationService.state);
  const isOnTwitch = useStoreState(() => UserService.views.isTwitchAuthed);
  const bind = createBinding(preferences, patch => CustomizationService.setSettings(patch));

  return (
    <>
      <ObsSettingsSection>
        <ListInput
          label={$t('Theme')}
          options={CustomizationService.themeOptions}
          value={preferences.theme}
          onChange={theme => CustomizationService.actions.setTheme(theme)}
        />
      </ObsSettingsSection>
      <ObsSettingsSection title={$t('Chat Settings')}>
        <CheckboxInput
          {...bind.leftDock}
          label={$t('Show the live dock (chat) on the left side')}
        />
        <SliderInput
          {...bind.chatZoomFactor}
          label={$t('Text Size')}
          usePercentages
          min={0.25}
          max={2}
          step={0.25}
        />
        {isOnTwitch && (
          <div className={styles.checkboxes}>
            <CheckboxInput
              {...bind.enableBTTVEmotes}
              label={$t('Enable BetterTTV emotes for Twitch')}
            />
            <CheckboxInput
              {...bind.enableFFZEmotes}
              label={$t('Enable FrankerFaceZ emotes for Twitch')}
            />
          </div>
        )}
      </ObsSettingsSection>
      <NavigationSettings />
      <ObsSettingsSection>
        <CheckboxInput
          {...bind.enableAnnouncements}
          className={styles.checkboxes}
          label={$t('Show announcements for new Quillmarch features and products')}
        />
      </ObsSettingsSection>
      <ObsSettingsSection>
        <ListInput
          {...bind.folderSelection}
          label={$t('Scene item selection mode')}
          options={[
            { value: true, label: $t('Single click selects group. Double click selects item') },
            { value: false, label: $t('Double click selects group. Single click selects item') },
          ]}
        />
      </ObsSettingsSection>
      {preferences.enableFFZEmotes && (
        <ObsSettingsSection>
          <div className="actions">
            <Button type="primary" onClick={showFfzSettings}>
              {$t('Open FrankerFaceZ Settings')}
            </Button>
          </div>
        </ObsSettingsSection>
      )}
    </>
  );
}
