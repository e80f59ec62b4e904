import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { TagsInput } from 'views/shared/inputs';

export function TwitchContentClassificationInput(props: {
  value?: string[];
  onChange(ids: string[]): void;
}) {
  const options = useStoreState(() => Services.TwitchContentClassificationService.options);
  return (
    <TagsInput
      {...props}
      label={$t('Content Classification')}
      placeholder={$t('Content classification')}
      options={options}
    />
  );
}
