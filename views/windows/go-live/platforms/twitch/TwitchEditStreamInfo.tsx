import { $t } from 'services/i18n';
import type { TwitchSettings } from 'services/platforms/twitch';
import { Services } from 'views/services';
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
