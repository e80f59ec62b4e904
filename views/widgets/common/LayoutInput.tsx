import { $t } from 'services/i18n';
import { $i } from 'services/utils/media';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { Services } from 'views/services';
import { CardInput, type InputProps } from 'views/shared/inputs';
import styles from './common.module.css';

/** Where an alert's text stands to its picture. */
export function LayoutInput(props: InputProps<string>) {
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
  return <CardInput {...props} className={styles.layouts} options={options} />;
}
