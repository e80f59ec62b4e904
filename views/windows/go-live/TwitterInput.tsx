import { Button } from 'antd';
import { getAddress } from 'services/hosts/addresses';
import { $t } from 'services/i18n';
import { openExternal } from 'shell/client/external';
import { Services } from 'views/services';
import { InputWrapper } from 'views/shared/inputs';
import PlatformLogo from 'views/shared/PlatformLogo';
import { injectWatch } from 'views/store';
import { useGoLiveSettings } from './go-live-settings-module';

/** Opens a post about the stream in the browser; the user sends it from there. */
export function TwitterInput() {
  const { openComposer } = useGoLiveSettings().extend(settings => {
    injectWatch(() => settings.getTweetText(settings.commonFields.title), settings.setTweetText);
    // With the address that the post ends in.
    Services.TwitterService.actions.getTwitterStatus();
    return {
      openComposer() {
        const text = encodeURIComponent(settings.tweetText);
        openExternal(getAddress('twitterWeb', `/intent/tweet?text=${text}`));
      },
    };
  });
  return (
    <InputWrapper label={$t('Share Your Stream')}>
      <Button icon={<PlatformLogo platform="twitter" nocolor />} onClick={openComposer}>
        {$t('Tweet')}
      </Button>
    </InputWrapper>
  );
}
