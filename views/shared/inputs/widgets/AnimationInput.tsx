import { $t } from 'services/i18n';
import { ListInput, type ListInputProps } from '../ListInput';
import { type AnimationFilter, listAnimations } from './animations';

interface AnimationInputProps extends ListInputProps<string> {
  filter?: AnimationFilter;
}

/** One of the animations that the pages of widgets know. */
export function AnimationInput({ filter, ...props }: AnimationInputProps) {
  const options = Object.entries(listAnimations(filter)).map(([value, label]) => ({
    value,
    label: $t(label),
  }));
  return <ListInput {...props} options={options} showSearch />;
}
