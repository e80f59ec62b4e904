import { App } from 'antd';
import { useState } from 'react';
import { $t } from 'services/i18n';
import { getPlatformService } from 'services/platforms';
import { writeClipboardText } from 'shell/client/clipboard';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { ButtonTooltip } from 'views/shared/ButtonTooltip';
import { IconButton } from 'views/shared/IconButton';
import PlatformLogo from 'views/shared/PlatformLogo';

function listStreams() {
  const { views } = Services.StreamingService;
  return views.reachedPlatforms.map(platform => ({
    platform,
    name: views.getPlatformDisplayName(platform),
    address: getPlatformService(platform)?.streamPageUrl ?? '',
  }));
}

/** Copies the address at which viewers watch; with several platforms it unfolds a button for each. */
export function ShareStreamLink() {
  const { message } = App.useApp();
  const streams = useStoreState(listStreams);
  const [isOpen, setIsOpen] = useState(false);

  async function copy(address: string) {
    await writeClipboardText(address);
    message.success($t('Copied to clipboard'), 2);
  }

  if (streams.length < 2) {
    const address = streams[0]?.address;
    if (!address) return null;
    return (
      <IconButton
        icon="icon-share"
        title={$t('Copy stream link')}
        placement="right"
        onClick={() => copy(address)}
      />
    );
  }

  const buttons = streams
    .filter(({ address }) => address)
    .map(({ platform, name, address }) => {
      const title = $t('Copy %{platform} link', { platform: name });
      return (
        <ButtonTooltip key={platform} title={title} placement="right">
          <button
            type="button"
            className="icon-button"
            aria-label={title}
            onClick={() => copy(address)}
          >
            <PlatformLogo platform={platform} size={16} />
          </button>
        </ButtonTooltip>
      );
    });
  return (
    <>
      <IconButton
        icon={isOpen ? 'icon-close' : 'icon-share'}
        title={$t('Share stream link')}
        placement={isOpen ? 'top' : 'right'}
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      />
      {isOpen && buttons}
    </>
  );
}
