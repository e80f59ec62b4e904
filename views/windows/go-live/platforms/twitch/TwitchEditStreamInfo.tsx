import { EDismissable } from 'services/dismissables';
import { $t } from 'services/i18n';
import type { TwitchSettings } from 'services/platforms/twitch';
import { getOS, OS } from 'services/utils';
import { Services } from 'views/services';
import { DismissableBadge } from 'views/shared/DismissableBadge';
import { CheckboxInput, Form, InputWrapper } from 'views/shared/inputs';
import styles from '../forms.module.css';
import { GameSelector } from '../GameSelector';
import { PlatformSettingsLayout } from '../PlatformSettingsLayout';
import type { PlatformFormProps } from '../platform-form';
import { usePlatformForm } from '../use-platform-form';
import { AiHighlighterToggle } from './AiHighlighterToggle';
import { TwitchContentClassificationInput } from './TwitchContentClassificationInput';
import { TwitchTagsInput } from './TwitchTagsInput';

export function TwitchEditStreamInfo(props: PlatformFormProps<TwitchSettings>) {
  const { bind, layout } = usePlatformForm('twitch', props);
  const optionalFields = (
    <>
      <TwitchTagsInput {...bind.tags} label={$t('Twitch Tags')} />
      <TwitchContentClassificationInput {...bind.contentClassificationLabels} />
      <InputWrapper>
        <div className={styles.boxes}>
          <CheckboxInput {...bind.isBrandedContent} label={$t('Stream features branded content')} />
          {props.enabledPlatformsCount === 1 && getOS() !== OS.Mac && (
            <div className={styles.line}>
              <CheckboxInput
                {...bind.isEnhancedBroadcasting}
                label={$t('Enhanced broadcasting')}
                tooltip={$t(
                  'Enhanced broadcasting automatically optimizes your settings to encode and send multiple video qualities to Twitch. Selecting this option will send basic information about your computer and software setup.',
                )}
              />
              <DismissableBadge content="Beta" dismissableKey={EDismissable.EnhancedBroadcasting} />
            </div>
          )}
        </div>
      </InputWrapper>
    </>
  );
  return (
    <Form name="twitch-settings">
      <PlatformSettingsLayout
        {...layout}
        requiredFields={
          <>
            <GameSelector platform="twitch" {...bind.game} />
            {Services.HighlighterService.aiHighlighterFeatureEnabled && (
              <AiHighlighterToggle game={props.value.game} />
            )}
          </>
        }
        optionalFields={optionalFields}
      />
    </Form>
  );
}
