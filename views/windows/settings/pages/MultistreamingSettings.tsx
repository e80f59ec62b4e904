import { $t } from 'services/i18n';
import { Translate } from 'views/shared/Translate';
import { ObsSettingsSection } from '../ObsSettingsSection';

export const MultistreamingSettings = () => (
  <ObsSettingsSection title={$t('Multistreaming')}>
    <p>{$t('Go live on multiple platforms at once with Multistreaming.')}</p>
    <ul style={{ display: 'grid', gap: 8, marginBottom: 16, paddingLeft: 24 }}>
      <li>
        <Translate
          message={$t(
            'Step 1: Connect your streaming accounts in the <stream>Stream</stream> settings.',
          )}
        >
          <u slot="stream" />
        </Translate>
      </li>
      <li>
        <Translate
          message={$t(
            'Step 2: Ensure the "Confirm stream title and game before going live" option is checked in the <general>General</general> settings tab.',
          )}
        >
          <u slot="general" />
        </Translate>
      </li>
      <li>{$t('Step 3: Select which platforms you are streaming to when you hit "Go Live".')}</li>
    </ul>
  </ObsSettingsSection>
);
