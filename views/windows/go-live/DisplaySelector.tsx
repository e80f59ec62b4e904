import type { CSSProperties } from 'react';
import { $t } from 'services/i18n';
import type { PlatformName } from 'services/platforms/platform-names';
import type { CanvasDisplay } from 'services/video/canvas-display';
import { RadioInput } from 'views/shared/inputs';
import { useGoLiveSettings } from './go-live-settings-module';

interface DisplaySelectorProps {
  title: string;
  platform?: PlatformName;
  /** Without a platform: the position of a custom destination. */
  index: number;
  nolabel?: boolean;
  className?: string;
  style?: CSSProperties;
}

type Choice = CanvasDisplay | 'both';

/** Which canvas a destination gets in dual output. */
export function DisplaySelector({ title, platform, index, ...looks }: DisplaySelectorProps) {
  const settings = useGoLiveSettings();
  const destination = platform ? settings.platforms[platform] : settings.customDestinations[index];
  const options: { label: string; value: Choice }[] = [
    { label: $t('Horizontal'), value: 'horizontal' },
    { label: $t('Vertical'), value: 'vertical' },
  ];
  if (platform && settings.getCanDualStream(platform)) {
    options.push({ label: $t('Both'), value: 'both' });
  }

  function choose(display: Choice) {
    if (platform) return settings.updatePlatformDisplayAndSaveSettings(platform, display);
    if (display === 'both') {
      throw new Error('Attempted to update custom display for dual stream, this is impossible');
    }
    settings.updateCustomDestinationDisplayAndSaveSettings(index, display);
  }

  return (
    <RadioInput<Choice>
      {...looks}
      id={`${platform ?? `destination-${index}`}-display-input`}
      name={`${platform ?? `destination${index}`}Display`}
      label={title}
      layout="vertical"
      direction="horizontal"
      gapsize={0}
      options={options}
      value={destination?.display}
      defaultValue="horizontal"
      onChange={choose}
    />
  );
}
