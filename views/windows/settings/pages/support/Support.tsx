import { Button } from 'antd';
import { getAddress, hasHost } from 'services/hosts/addresses';
import { $t } from 'services/i18n';
import { getOS, OS } from 'services/utils/operating-system';
import { openExternal } from 'shell/client/external';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { Services } from 'views/services';
import { CheckboxInput } from 'views/shared/inputs';
import { ObsSettingsSection } from '../../ObsSettingsSection';
import { CacheSettings } from './CacheSettings';
import { DiagnosticReport } from './DiagnosticReport';
import styles from './Support.module.css';

function SupportLinks() {
  const [hasHelp, hasChat] = [hasHost('helpCenter'), hasHost('communityChat')];
  if (!hasHelp && !hasChat) return null;
  return (
    <ObsSettingsSection title={$t('Support Links')}>
      <div className={styles.links}>
        {hasHelp && (
          <Button
            type="link"
            icon={<i className="icon-question" aria-hidden />}
            onClick={() => openExternal(Services.UrlService.supportLink)}
          >
            {$t('Quillmarch Support')}
          </Button>
        )}
        {hasChat && (
          <Button
            type="link"
            icon={<i className="icon-discord" aria-hidden />}
            onClick={() => openExternal(getAddress('communityChat'))}
          >
            {$t('Community Discord')}
          </Button>
        )}
      </div>
    </ObsSettingsSection>
  );
}

function CrashReporting() {
  const { CustomizationService } = Services;
  const { enableCrashDumps } = useRealmObject(CustomizationService.state);
  return (
    <ObsSettingsSection title={$t('Crash Reporting')}>
      <CheckboxInput
        name="enable_dump_upload"
        className={styles.row}
        label={$t('Enable reporting additional information on a crash (requires restart)')}
        value={enableCrashDumps}
        onChange={isOn => CustomizationService.actions.setSettings({ enableCrashDumps: isOn })}
      />
    </ObsSettingsSection>
  );
}

/** What users need when they ask for help. */
export const Support = () => (
  <>
    <SupportLinks />
    <DiagnosticReport />
    <CacheSettings />
    {getOS() === OS.Windows && <CrashReporting />}
  </>
);
