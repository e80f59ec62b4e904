import { $t } from 'services/i18n';
import type { TikTokGoLiveSettings } from 'services/platforms/tiktok/records';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { Form, RadioInput } from 'views/shared/inputs';
import { GameSelector } from '../GameSelector';
import { PlatformSettingsLayout } from '../PlatformSettingsLayout';
import type { PlatformFormProps } from '../platform-form';
import { usePlatformForm } from '../use-platform-form';
import { TikTokEnterCredentialsFormInfo } from './TikTokCredentials';

/** Without approved live access the user copies server and key from TikTok. */
export function TikTokEditStreamInfo(props: PlatformFormProps<TikTokGoLiveSettings>) {
  const { entry, bind, layout } = usePlatformForm('tiktok', props);
  const { scope, audience } = useStoreState(() => ({
    scope: Services.TikTokService.scope,
    audience: Services.TikTokService.audienceControls,
  }));
  return (
    <Form name="tiktok-settings">
      <PlatformSettingsLayout {...layout} />
      {scope === 'approved' ? (
        <>
          <GameSelector platform="tiktok" {...bind.game} />
          {!audience.disable && (
            <RadioInput
              {...bind.audienceType}
              value={props.value.audienceType || audience.audienceType}
              label={$t('TikTok Audience')}
              colon
              direction="horizontal"
              options={audience.types}
            />
          )}
        </>
      ) : (
        <TikTokEnterCredentialsFormInfo
          value={props.value}
          onChange={entry.update}
          denied={scope === 'denied'}
        />
      )}
    </Form>
  );
}
