import { Alert } from 'antd';
import cx from 'classnames';
import { $t } from 'services/i18n';
import type { PlatformName } from 'services/platforms/platform-names';
import { getChangedParams } from 'util/records';
import { SwitchInput } from 'views/shared/inputs';
import styles from './GoLive.module.css';
import { useGoLiveSettings } from './go-live-settings-module';
import { MessageLayout } from './MessageLayout';
import { platformForms } from './platforms';
import { CommonPlatformFields } from './platforms/CommonPlatformFields';
import formStyles from './platforms/forms.module.css';
import { Section } from './Section';

/** A form reports its whole value, whose other fields may be older than the record. */
function onlyChanges<T extends object>(shown: T, apply: (changes: Partial<T>) => void) {
  let last = shown;
  return (value: T) => {
    apply(getChangedParams(last, value));
    last = value;
  };
}

function AdvancedSettingsSwitch() {
  const { lifecycle, isLoading, isAdvancedMode, switchAdvancedMode } = useGoLiveSettings();
  // It keeps its place, or the form would jump at the click that starts the stream.
  const isOffered = lifecycle === 'prepopulate' || lifecycle === 'waitForNewSettings';
  return (
    <SwitchInput
      name="advancedMode"
      label={$t('Additional Settings')}
      layout="horizontal"
      className={cx(styles.advancedSwitch, !isOffered && styles.away)}
      value={isAdvancedMode}
      onChange={switchAdvancedMode}
      debounce={200}
      disabled={isLoading}
    />
  );
}

function CommonSection() {
  const settings = useGoLiveSettings();
  const shown = settings.commonFields;
  return (
    <Section title={$t('Common Stream Settings')} isSimpleMode={!settings.isAdvancedMode}>
      <CommonPlatformFields
        value={shown}
        onChange={onlyChanges(shown, settings.updateCommonFields)}
        descriptionIsRequired={settings.platformsWithoutCustomFields.includes('facebook')}
      />
    </Section>
  );
}

/** They take title and audience only at the start of a stream. */
const platformsWithFixedStreams: PlatformName[] = ['tiktok', 'twitter'];

function PlatformSection({ platform }: { platform: PlatformName }) {
  const settings = useGoLiveSettings();
  const { isAdvancedMode, hasCommonFields } = settings;
  const shown = settings.platforms[platform]!;
  const PlatformForm = platformForms[platform];
  const sharedLayout = isAdvancedMode ? 'multiplatformAdvanced' : 'multiplatformSimple';
  const displayName = settings.getPlatformDisplayName(platform);
  return (
    <Section
      title={$t('%{platform} Settings', { platform: displayName })}
      isSimpleMode={!isAdvancedMode}
    >
      {settings.isUpdateMode && platformsWithFixedStreams.includes(platform) && (
        <Alert
          type="info"
          className={formStyles.notice}
          title={$t(
            'A running stream on %{platform} stays as it is. Changes hold for the next one.',
            { platform: displayName },
          )}
          showIcon
        />
      )}
      <PlatformForm
        value={shown}
        onChange={onlyChanges(shown, changes => settings.updatePlatform(platform, changes))}
        layoutMode={hasCommonFields ? sharedLayout : 'singlePlatform'}
        enabledPlatformsCount={settings.enabledPlatforms.length}
        isUpdateMode={settings.isUpdateMode}
        memory={settings.formMemory}
      />
    </Section>
  );
}

/** The fields that the platforms share, and the form of each one that is on. */
export function PlatformSettings() {
  const settings = useGoLiveSettings();
  const { error, isLoading, isUpdateMode, hasCommonFields } = settings;
  // While live, no platform can be switched off, so one that fails must not keep the others from a change.
  const unread = isUpdateMode ? error?.platform : undefined;
  // An update leaves out whom the stream leaves out.
  const offered = isUpdateMode ? settings.reachedPlatforms : settings.enabledPlatforms;
  const platforms = offered.filter(name => name !== unread);
  if (isLoading || (error && !(unread && platforms.length > 0))) return null;
  if (platforms.length === 0) {
    const note = $t('Your own servers take no title or description.');
    return isUpdateMode ? <MessageLayout type="info" message={note} /> : null;
  }
  return (
    <>
      {hasCommonFields && <AdvancedSettingsSwitch />}
      {hasCommonFields && <CommonSection />}
      {platforms.map(platform => (
        <PlatformSection key={platform} platform={platform} />
      ))}
    </>
  );
}
