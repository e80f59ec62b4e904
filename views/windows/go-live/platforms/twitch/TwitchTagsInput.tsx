import { $t } from 'services/i18n';
import { isWord, longestTag } from 'services/platforms/twitch/tag-rules';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { InputWrapper, TagsInput } from 'views/shared/inputs';
import { TextLink } from '../TextLink';

interface TwitchTagsInputProps {
  label: string;
  /** Without one, the tags that the channel has. */
  value?: string[];
  onChange(tags: string[]): void;
}

const mostTags = 10;

async function checkTags(_rule: unknown, tags: string[] = []) {
  if (!tags.every(isWord)) {
    throw new Error($t('Do not include special characters or spaces in your tag'));
  }
  const tooLong = tags.find(tag => tag.length > longestTag);
  if (!tooLong) return;
  throw new Error(
    $t('The tag "%{tag}" has more than %{max} characters', { tag: tooLong, max: longestTag }),
  );
}

function logInAgain() {
  Services.OnboardingService.actions.start({ isLogin: true });
}

export function TwitchTagsInput({ label, value, onChange }: TwitchTagsInputProps) {
  const { tags, hasPermission } = useStoreState(() => {
    const { settings, hasUpdateTagsPermission } = Services.TwitchService.state;
    return { tags: settings.tags, hasPermission: hasUpdateTagsPermission };
  });
  if (!hasPermission) {
    return (
      <InputWrapper>
        <TextLink onClick={logInAgain}>{$t('You need to re-login to access Twitch tags')}</TextLink>
      </InputWrapper>
    );
  }
  return (
    <TagsInput
      {...{ label, onChange }}
      name="twitchTags"
      value={value ?? tags}
      mode="tags"
      max={mostTags}
      tokenSeparators={[' ', ',']}
      dropdownStyle={{ display: 'none' }}
      rules={[{ validator: checkTags }]}
      placeholder={$t('For example: "Speedrunning" or "FirstPlaythrough"')}
    />
  );
}
