import { $t } from 'services/i18n';
import { ListInput, type ListInputProps } from '../ListInput';

/** How often a variation takes the place of the default alert: "1" to "5". */
export function FrequencyInput(props: ListInputProps<string>) {
  const options = [
    $t('Very Rarely'),
    $t('Rarely'),
    $t('As Default'),
    $t('Frequently'),
    $t('Very Frequently'),
  ].map((label, position) => ({ label, value: String(position + 1) }));
  return <ListInput {...props} value={String(props.value ?? '')} options={options} />;
}
