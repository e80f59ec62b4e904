import { Button, Progress } from 'antd';
import cx from 'classnames';
import { useContext } from 'react';
import { $t } from 'services/i18n';
import type { OnboardingStep } from 'services/onboarding';
import { doubleClickTime, useDebounce } from 'views/hooks/timing';
import { useModule } from 'views/store';
import common from './Common.module.css';
import styles from './Onboarding.module.css';
import { OnboardingModule } from './onboarding-module';
import { SkipContext, skipByDefault } from './skip-context';

/** A step that stands alone has no progress, and "Skip" only where it has no other way out. */
export function Footer({ step, isAlone }: { step: OnboardingStep; isAlone: boolean }) {
  const { steps, processing, next } = useModule(OnboardingModule);
  const holder = useContext(SkipContext);
  const position = steps.findIndex(({ component }) => component === step.component);
  const canSkip = step.isSkippable && (!isAlone || step.hideButton);

  // The button stays from step to step.
  const skip = useDebounce(doubleClickTime, () => {
    const result = holder.onSkip();
    if (result === undefined) return;
    holder.onSkip = skipByDefault;
    if (result) next(true);
  });

  return (
    <div className={styles.footer}>
      {!isAlone && (
        <Progress
          className={cx(styles.progress, canSkip && styles.progressWithSkip)}
          steps={steps.length}
          percent={((position + 1) / steps.length) * 100}
          showInfo={false}
          size={[8, 8]}
          strokeColor="var(--icon)"
          railColor="var(--midtone)"
        />
      )}
      {canSkip && (
        <div className={styles.skip}>
          <Button
            type="text"
            className={cx(styles.linkButton, common.onboardingButton)}
            disabled={processing}
            onClick={() => skip()}
          >
            {$t('Skip')}
          </Button>
        </div>
      )}
    </div>
  );
}
