import { Spin } from 'antd';
import { useState } from 'react';
import { $t } from 'services/i18n';
import { featuredThemeId, listThemes, type OverlayTheme } from 'services/onboarding/themes';
import { getDefined } from 'util/defined';
import { warnOfFailure } from 'util/requests';
import { usePromise } from 'views/hooks/timing';
import { Services } from 'views/services';
import { AutoProgressBar } from 'views/shared/AutoProgressBar';
import { useModule } from 'views/store';
import common from './Common.module.css';
import { OnboardingModule } from './onboarding-module';
import { ThemePanel } from './ThemePanel';

export function ThemeSelector() {
  const { OnboardingService, SceneCollectionsService } = Services;
  const { next, setProcessing } = useModule(OnboardingModule);
  const [themes, setThemes] = useState<OverlayTheme[]>();
  const [focusedId, setFocusedId] = useState(featuredThemeId);
  const [installation, setInstallation] = useState<'none' | 'running' | 'failed'>('none');
  const [progress, setProgress] = useState(0);
  const focused = themes?.find(({ id }) => id === focusedId) ?? themes?.at(0);

  usePromise(
    () => OnboardingService.actions.return.fetchThemes().then(listThemes),
    fetching => fetching.catch(() => []).then(setThemes),
  );

  async function install({ id, name }: OverlayTheme) {
    setInstallation('running');
    setProgress(0);
    setProcessing(true);
    const download = SceneCollectionsService.downloadProgress.subscribe(({ percent }) =>
      setProgress(100 * percent),
    );
    try {
      const address = getDefined(OnboardingService.themeUrl(id));
      const isInstalled = await SceneCollectionsService.actions.return.installOverlay(
        address,
        name,
      );
      if (!isInstalled) return setInstallation('none');
    } catch (failure) {
      warnOfFailure('The theme was not installed', failure);
      setInstallation('failed');
      return;
    } finally {
      download.unsubscribe();
      setProcessing(false);
    }
    next();
  }

  function showThemes() {
    if (!themes) return <Spin size="large" aria-label={$t('Loading...')} />;
    if (!focused) {
      return <p role="status">{$t('The themes could not be loaded. You can add one later on.')}</p>;
    }
    if (installation !== 'running') {
      return (
        <ThemePanel
          {...{ themes, focused }}
          onFocus={setFocusedId}
          onInstall={() => install(focused)}
        />
      );
    }
    return (
      <div className={common.progress}>
        <AutoProgressBar percent={progress} timeTarget={60_000} />
        <p role="status">{$t('Installing overlay...')}</p>
      </div>
    );
  }

  return (
    <div className={common.column}>
      <h1 className={common.titleContainer}>{$t('Add your first theme')}</h1>
      <p className={common.subtitleContainer}>
        {$t('Try your first theme now, browse hundreds of more themes later on.')}
      </p>
      {installation === 'failed' && (
        <p role="alert" className={common.failure}>
          {$t(
            'The theme could not be installed. Try again, choose another one, or skip this step.',
          )}
        </p>
      )}
      {showThemes()}
    </div>
  );
}
