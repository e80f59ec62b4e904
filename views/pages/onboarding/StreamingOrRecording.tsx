import { Button } from 'antd';
import cx from 'classnames';
import { useState } from 'react';
import { $t } from 'services/i18n';
import { Services } from 'views/services';
import { confirmAsync } from 'views/shared/modals';
import { useModule } from 'views/store';
import { Backdrop } from './Backdrop';
import { OnboardingModule } from './onboarding-module';
import styles from './StreamingOrRecording.module.css';

type Purpose = 'streaming' | 'recording';

const confirmRecording = () =>
  confirmAsync({
    title: $t('Quillmarch will be optimized for recording'),
    content: $t(
      'Certain features related to live streaming will be hidden. If you would like to enable these features in the future, you can disable Recording Mode in the application settings.',
    ),
    okText: $t('Continue'),
  });

export function StreamingOrRecording() {
  const { next, setRecordingMode, isRecordingModeEnabled } = useModule(OnboardingModule);
  const [chosen, setChosen] = useState<Purpose>();
  const options: { purpose: Purpose; icon: string; title: string }[] = [
    { purpose: 'streaming', icon: 'icon-broadcast', title: $t('Live Streaming') },
    { purpose: 'recording', icon: 'icon-studio', title: $t('Recording Only') },
  ];

  async function proceed(purpose: Purpose) {
    if (purpose === 'recording') {
      if (!(await confirmRecording())) return;
      setRecordingMode(true);
    } else if (isRecordingModeEnabled) {
      setRecordingMode(false);
    }
    Services.UsageStatisticsService.actions.recordClick('StreamingOrRecording', purpose);
    next();
  }

  return (
    <>
      <Backdrop side="left" />
      <div className={styles.titleContainer}>
        <h1 className={styles.title}>{$t('Welcome to Quillmarch!')}</h1>
        <p className={styles.subtitle}>{$t('How do you plan to use Quillmarch Rirevur?')}</p>
        <div className={styles.optionContainer}>
          {options.map(({ purpose, icon, title }) => (
            <button
              key={purpose}
              type="button"
              className={styles.option}
              aria-pressed={chosen === purpose}
              onClick={() => setChosen(purpose)}
            >
              <i className={icon} aria-hidden />
              {title}
            </button>
          ))}
        </div>
        <div className={cx(styles.buttonContainer, chosen && styles.active)}>
          <Button
            type="primary"
            shape="round"
            size="large"
            disabled={!chosen}
            onClick={() => chosen && proceed(chosen)}
          >
            {$t('Continue')}
          </Button>
        </div>
      </div>
    </>
  );
}
