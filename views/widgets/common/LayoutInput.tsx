import { $t } from 'services/i18n';
import { $i } from 'services/utils/media';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { Services } from 'views/services';
import { CardInput, type InputProps } from 'views/shared/inputs';
import type { CardInputProps } from 'views/shared/inputs/CardInput';
import styles from './common.module.css';

export const ImagePickerInput = (props: CardInputProps<string>) => (
  <CardInput itemWidth={56} itemHeight={56} {...props} className={styles.layouts} />
);

/** Where an alert's text stands to its picture. */
export function AlertLayoutInput(props: InputProps<string>) {
  const { isDarkTheme } = useRealmObject(Services.CustomizationService.state);
  const card = (value: string, picture: string, description: string) => ({
    value,
    description,
    label: $i(`images/alert-layouts/layout-${picture}-${isDarkTheme ? 'night' : 'day'}.png`),
  });
  const options = [
    card('above', 'bottom', $t('Text below the image')),
    card('banner', 'over', $t('Text over the image')),
    card('side', 'side', $t('Text beside the image')),
  ];
  return <ImagePickerInput {...props} options={options} />;
}

/** How two sets of pictures stand to each other. */
export function ImageLayoutInput(props: InputProps<string>) {
  const options = [
    { value: 'side', description: $t('Side by side') },
    { value: 'above', description: $t('One above the other') },
  ].map(option => ({ ...option, label: $i(`images/image-layouts/${option.value}.svg`) }));
  return <ImagePickerInput {...props} options={options} />;
}
