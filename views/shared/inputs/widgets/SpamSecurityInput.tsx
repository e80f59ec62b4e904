import { $t } from 'services/i18n';
import { SliderInput, type SliderInputProps } from '../SliderInput';

interface SpamSecurityInputProps extends SliderInputProps {
  /** The names of the levels, the lowest first. */
  data?: string[];
  /** What is stored for the lowest level. */
  indexModifier?: number;
}

export function SpamSecurityInput({ data, indexModifier = 0, ...props }: SpamSecurityInputProps) {
  const levels = data ?? [$t('Off'), $t('Low'), $t('Medium'), $t('High'), $t('Very High')];
  const nameOf = (level = indexModifier) => levels[level - indexModifier];
  return (
    <SliderInput
      {...props}
      min={indexModifier}
      max={indexModifier + levels.length - 1}
      tipFormatter={nameOf}
      extra={nameOf(props.value)}
    />
  );
}
