import { Button } from 'antd';
import { EDismissable } from 'services/dismissables';
import { $t } from 'services/i18n';
import type { TikTokGoLiveSettings } from 'services/platforms/tiktok/records';
import { openExternal } from 'shell/client/external';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { InfoBanner } from 'views/shared/InfoBanner';
import { createBinding, InputWrapper, TextInput } from 'views/shared/inputs';
import styles from '../forms.module.css';
import { TextLink } from '../TextLink';

interface CredentialsProps {
  value: TikTokGoLiveSettings;
  onChange(patch: Partial<TikTokGoLiveSettings>): void;
  denied: boolean;
}

const recordPrompt = (details: { component: string; status?: string }) =>
  Services.UsageStatisticsService.actions.recordAnalyticsEvent('TikTokApplyPrompt', details);

export const openProducer = () => openExternal(Services.TikTokService.legacyDashboardUrl);

export function TikTokEnterCredentialsFormInfo({ value, onChange, denied }: CredentialsProps) {
  const tooltip = {
    title: $t('Generate with "Locate my Stream Key"'),
    placement: 'right',
  } as const;
  const bind = createBinding(value, onChange, () => ({ required: true, tooltip }));
  return (
    <>
      <TextInput {...bind.serverUrl} label={$t('TikTok Server URL')} />
      <TextInput {...bind.streamKey} label={$t('TikTok Stream Key')} isPassword />
      <InputWrapper>
        <div className={styles.stack}>
          <TikTokButtons denied={denied} />
          {denied ? <TikTokDenied /> : <TikTokInfo />}
        </div>
      </InputWrapper>
    </>
  );
}

export function TikTokButtons({ denied }: { denied: boolean }) {
  const { TikTokService } = Services;
  const isAgain = useStoreState(() => TikTokService.promptReapply);

  function apply() {
    const status = TikTokService.promptApply ? 'prompted' : 'not-prompted';
    recordPrompt({
      component: isAgain ? 'ReapplyButton' : 'ApplyButton',
      ...(!denied && { status }),
    });
    openExternal(TikTokService.applicationUrl);
  }

  return (
    <>
      <Button block onClick={openProducer}>
        {$t('Locate my Stream Key')}
      </Button>
      <Button block className="button--tiktok" onClick={apply}>
        {isAgain
          ? $t('Reapply for TikTok Live Permission')
          : $t('Apply for TikTok Live Permission')}
      </Button>
    </>
  );
}

export const TikTokInfo = () => (
  <>
    <TextLink onClick={() => openExternal(Services.TikTokService.infoUrl)}>
      {$t('Go live to TikTok with a single click. Click here to learn more.')}
    </TextLink>
    <InfoBanner type="info" message={$t("Approvals are solely at TikTok's discretion.")} />
  </>
);

function openConfirmation() {
  openExternal(Services.TikTokService.confirmationUrl);
  recordPrompt({ component: 'NotGrantedBannerDismissed' });
}

export const TikTokDenied = () => (
  <InfoBanner
    type="info"
    message={$t('TikTok Live Access not granted. Click here to learn more.')}
    dismissableKey={EDismissable.TikTokRejected}
    onClick={openConfirmation}
  />
);
