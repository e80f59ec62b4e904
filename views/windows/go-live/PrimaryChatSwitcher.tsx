import { Divider } from 'antd';
import type { CSSProperties } from 'react';
import { $t } from 'services/i18n';
import { getPlatformService, type PlatformName } from 'services/platforms';
import { Form, ListInput } from 'views/shared/inputs';
import type { FormLayout } from 'views/shared/inputs/Form';
import PlatformLogo from 'views/shared/PlatformLogo';

interface PrimaryChatSwitcherProps {
  enabledPlatforms: PlatformName[];
  primaryChat?: PlatformName;
  onSetPrimaryChat(platform: PlatformName): void;
  layout?: FormLayout;
  className?: string;
  style?: CSSProperties;
}

/** Chooses the platform whose chat the dock shows first. */
export function PrimaryChatSwitcher({ layout = 'vertical', ...props }: PrimaryChatSwitcherProps) {
  const options = props.enabledPlatforms.map(platform => ({
    value: platform,
    label: getPlatformService(platform).displayName,
    image: <PlatformLogo platform={platform} size={16} />,
  }));
  return (
    <div className={props.className} style={props.style}>
      <Divider style={{ margin: layout === 'vertical' ? '0 0 8px' : undefined }} />
      <Form layout={layout}>
        <ListInput
          name="primaryChat"
          label={$t('Primary Chat')}
          options={options}
          value={props.primaryChat}
          onChange={props.onSetPrimaryChat}
          hasImage
        />
      </Form>
    </div>
  );
}
