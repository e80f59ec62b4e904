import { Button } from 'antd';
import { $t } from 'services/i18n';
import { AutoProgressBar } from 'views/shared/AutoProgressBar';
import { useModule } from 'views/store';
import common from './Common.module.css';
import { OnboardingModule } from './onboarding-module';
import { OptimizeModule } from './optimize-module';

const Offer = ({ text, label, onClick }: { text: string; label: string; onClick(): void }) => (
  <>
    <p className={common.subtitleContainer}>{text}</p>
    <Button type="primary" shape="round" size="large" onClick={onClick}>
      {label}
    </Button>
  </>
);

/** Shown only for a row that names it. */
export function Optimize() {
  const { next, setProcessing } = useModule(OnboardingModule);
  const { optimizingState, stepInfo, percentage, optimize } = useModule(OptimizeModule, [
    { next, setProcessing },
  ]);
  const titles = { initial: $t('Optimize'), running: $t('Optimizing...'), error: $t('Error') };
  return (
    <div className={common.column}>
      <h1 className={common.titleContainer}>{titles[optimizingState]}</h1>
      {optimizingState === 'initial' && (
        <Offer
          text={$t(
            "Click below and we'll analyze your internet speed and computer hardware to give you the best settings possible.",
          )}
          label={$t('Start')}
          onClick={() => optimize()}
        />
      )}
      {optimizingState === 'running' && (
        <div className={common.progress}>
          <AutoProgressBar percent={percentage} timeTarget={60_000} />
          <p role="status">{stepInfo?.summary}</p>
        </div>
      )}
      {optimizingState === 'error' && (
        <Offer
          text={$t(
            'An error has occurred during optimization attempt. Only default settings are applied',
          )}
          label={$t('Ok')}
          onClick={() => next()}
        />
      )}
    </div>
  );
}
