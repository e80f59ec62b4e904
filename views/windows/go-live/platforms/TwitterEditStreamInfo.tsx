import { $t } from 'services/i18n';
import { ETwitterChatType, type TwitterSettings } from 'services/platforms/twitter';
import { Form, ListInput } from 'views/shared/inputs';
import { PlatformSettingsLayout } from './PlatformSettingsLayout';
import type { PlatformFormProps } from './platform-form';
import { usePlatformForm } from './use-platform-form';

const getChatTypes = () => [
  { value: ETwitterChatType.Off, label: $t('Disabled'), description: $t('Chat will be disabled') },
  {
    value: ETwitterChatType.Everyone,
    label: $t('Everyone'),
    description: $t('All viewers will be able to chat'),
  },
  {
    value: ETwitterChatType.VerifiedOnly,
    label: $t('Verified Only'),
    description: $t('Only verified viewers will be able to chat'),
  },
  {
    value: ETwitterChatType.FollowedOnly,
    label: $t('Followed Only'),
    description: $t('Only accounts you follow will be able to chat'),
  },
  {
    value: ETwitterChatType.SubscribersOnly,
    label: $t('Subscriber Only'),
    description: $t('Only viewers that subscribe to you will be able to chat'),
  },
];

export function TwitterEditStreamInfo(props: PlatformFormProps<TwitterSettings>) {
  const { bind, layout } = usePlatformForm('twitter', props);
  return (
    <Form name="twitter-settings">
      <PlatformSettingsLayout
        {...layout}
        requiredFields={
          <ListInput
            {...bind.chatType}
            label={$t('X (Twitter) Chat Type')}
            options={getChatTypes()}
          />
        }
      />
    </Form>
  );
}
