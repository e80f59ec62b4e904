import type { ReactNode } from 'react';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { BrambleSvg } from 'views/shared/BrambleSvg';
import { ButtonTooltip } from 'views/shared/ButtonTooltip';
import PlatformLogo from 'views/shared/PlatformLogo';
import { useModule } from 'views/store';
import { Backdrop } from './Backdrop';
import common from './Common.module.css';
import styles from './FreshOrImport.module.css';
import { ObsSvg } from './ObsSvg';
import { OnboardingModule } from './onboarding-module';

interface OptionProps {
  title: string;
  description: string;
  className?: string;
  /** Its program is not on this computer. */
  isMissing?: boolean;
  /** The picture. */
  children: ReactNode;
  onChoose?(): void;
}

function Option({ title, description, className, isMissing, children, onChoose }: OptionProps) {
  const { next } = useModule(OnboardingModule);
  function choose() {
    onChoose?.();
    next();
  }
  return (
    <div className={className}>
      <ButtonTooltip title={isMissing ? undefined : description} placement="bottom">
        <button type="button" className={common.optionCard} disabled={isMissing} onClick={choose}>
          <span>{title}</span>
          {children}
        </button>
      </ButtonTooltip>
      {isMissing && <p className={styles.missing}>{$t('Not found on this computer')}</p>}
    </div>
  );
}

export function FreshOrImport() {
  const { setImportFromObs, setImportFromTwitch } = useModule(OnboardingModule);
  const { hasObs, hasTwitch } = useStoreState(() => ({
    hasObs: Services.ObsImporterService.views.isOBSinstalled(),
    hasTwitch: Services.TwitchStudioImporterService.views.isTwitchStudioInstalled(),
  }));
  return (
    <>
      <Backdrop side="right" />
      <div className={styles.contentContainer}>
        <h1 className={styles.title}>{$t('1-Click Import')}</h1>
        <div className={styles.optionContainer}>
          <Option
            title={$t('Import from OBS Studio')}
            description={$t(
              'We import all of your settings, including scenes, output, configurations, and much more',
            )}
            className={styles.obs}
            isMissing={!hasObs}
            onChoose={setImportFromObs}
          >
            <ObsSvg />
          </Option>
          <Option
            title={$t('Import from Twitch Studio')}
            description={$t('Import your scenes and sources from Twitch Studio.')}
            className={styles.twitch}
            isMissing={!hasTwitch}
            onChoose={setImportFromTwitch}
          >
            <PlatformLogo platform="twitch" size={112} nocolor />
          </Option>
          <Option
            title={$t('Start Fresh')}
            description={$t(
              'Start with a clean copy of Quillmarch Rirevur and configure your settings from scratch',
            )}
          >
            <BrambleSvg style={{ fill: 'var(--black)' }} />
          </Option>
        </div>
      </div>
    </>
  );
}
