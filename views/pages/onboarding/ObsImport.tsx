import { $t } from 'services/i18n';
import { $i } from 'services/utils/media';
import { warnOfFailure } from 'util/requests';
import { AutoProgressBar } from 'views/shared/AutoProgressBar';
import { BrambleSvg } from 'views/shared/BrambleSvg';
import { Form, ListInput } from 'views/shared/inputs';
import { alertAsync } from 'views/shared/modals';
import { useModule } from 'views/store';
import common from './Common.module.css';
import styles from './ObsImport.module.css';
import { ObsImportModule } from './obs-import-module';
import { OnboardingModule } from './onboarding-module';

const warnOfExperiment = () =>
  alertAsync({
    title: $t('Twitch Studio Import'),
    content: $t(
      'Importing from Twitch Studio is an experimental feature under active development. Some source types are unable to be imported, and not all settings will be carried over.',
    ),
    okText: $t('Start'),
    okType: 'primary',
  });

function PreImport() {
  const { next, setProcessing } = useModule(OnboardingModule);
  const { profiles, selectedProfile, setSelectedProfile, isObs, isAnythingFound, startImport } =
    useModule(ObsImportModule);

  async function start() {
    setProcessing(true);
    if (!isObs) await warnOfExperiment();
    try {
      await startImport().finally(() => setProcessing(false));
    } catch (failure) {
      warnOfFailure('The import has failed', failure);
      await alertAsync(
        $t('Something went wrong while importing. Please try again or skip to the next step.'),
      );
      return;
    }
    next();
  }

  return (
    <>
      {!isAnythingFound && (
        <p role="alert" className={common.failure}>
          {isObs
            ? $t('No scenes of OBS Studio were found on this computer.')
            : $t('Twitch Studio was not found on this computer.')}
        </p>
      )}
      {profiles.length > 1 && (
        <Form layout="vertical" className={styles.profiles}>
          <ListInput
            name="profile"
            label={$t('Select an OBS profile to import')}
            options={profiles.map(name => ({ label: name, value: name }))}
            value={selectedProfile ?? undefined}
            onChange={setSelectedProfile}
          />
        </Form>
      )}
      <button
        type="button"
        className={common.optionCard}
        disabled={!isAnythingFound}
        onClick={start}
      >
        {$t('Start')}
      </button>
    </>
  );
}

function FeatureCards() {
  const features = [
    {
      title: $t('App Store'),
      description: $t(
        'Check out 50+ amazing apps from independent developers, ranging from DMCA-compliant music to stunning overlays to more tools to engage with your community. Head over to the app store in the left navigation to browse our selection of free and paid apps.',
      ),
      picture: $i('images/onboarding/app-store.png'),
    },
    {
      title: $t('In-game Overlay'),
      description: $t(
        'Only have one screen? Perfect! Enable our in-game overlay to make sure you catch every chat message and stream event that happens while you get your game on. You can enable this feature in the ‘Game Overlay’ tab of the settings menu.',
      ),
      picture: $i('images/onboarding/game-overlay.png'),
    },
  ];
  return (
    <div className={styles.container}>
      {features.map(({ title, description, picture }) => (
        <section key={title} className={styles.card}>
          <div>
            <h2>{title}</h2>
            {description}
          </div>
          <img src={picture} alt="" />
        </section>
      ))}
    </div>
  );
}

export function ObsImport() {
  const { isObs, importing, percent } = useModule(ObsImportModule);
  return (
    <div className={common.column}>
      <h1 className={`${common.titleContainer} ${styles.title}`}>
        {isObs
          ? $t('Importing Your Existing Settings From OBS')
          : $t('Importing Your Existing Settings From Twitch Studio')}
      </h1>
      <div className={styles.action}>
        {importing ? (
          <div className={common.progress}>
            <AutoProgressBar percent={percent} timeTarget={10_000} />
          </div>
        ) : (
          <PreImport />
        )}
      </div>
      <div className={styles.textContainer}>
        <BrambleSvg style={{ fill: 'var(--paragraph)' }} />
        {$t(
          'While we import your settings and scenes, check out these great features unique to Quillmarch',
        )}
      </div>
      <FeatureCards />
    </div>
  );
}
