import type { KickGoLiveSettings } from 'services/platforms/kick';
import type { TrovoSettings } from 'services/platforms/trovo';
import { Form } from 'views/shared/inputs';
import { GameSelector } from './GameSelector';
import { PlatformSettingsLayout } from './PlatformSettingsLayout';
import type { PlatformFormProps } from './platform-form';
import { usePlatformForm } from './use-platform-form';

type Props = PlatformFormProps<KickGoLiveSettings | TrovoSettings>;

/** For the platforms that ask for a title and a category only. */
function CategoryForm({ platform, ...props }: Props & { platform: 'kick' | 'trovo' }) {
  const { bind, layout } = usePlatformForm(platform, props);
  return (
    <Form name={`${platform}-settings`}>
      <PlatformSettingsLayout
        {...layout}
        requiredFields={<GameSelector platform={platform} {...bind.game} />}
      />
    </Form>
  );
}

export const KickEditStreamInfo = (props: Props) => <CategoryForm {...props} platform="kick" />;

export const TrovoEditStreamInfo = (props: Props) => <CategoryForm {...props} platform="trovo" />;
