/*
 * Lets the user choose the visual preset of a source, which is stored as a filter whose
 * `image_path` tells which one it is. The value is read from that filter and not kept here, so a
 * choice shows once the service has applied it.
 */
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { Form, ListInput } from 'views/shared/inputs';
import styles from './SourceFilters.module.css';

export function PresetInput({ sourceId }: { sourceId: string }) {
  const { SourceFiltersService } = Services;
  // 'none' means that there is no preset filter. `choose` turns the same word into a removal, so
  // both places must agree on it.
  const value = useStoreState(() => {
    const { views } = SourceFiltersService;
    const preset = views.presetFilterBySourceId(sourceId);
    return preset ? views.parsePresetValue(String(preset.settings.image_path)) : 'none';
  });

  function choose(path: string) {
    if (path === 'none') SourceFiltersService.actions.removePresetFilter(sourceId);
    else SourceFiltersService.actions.addPresetFilter(sourceId, path);
  }

  return (
    <Form layout="vertical" className={styles.preset}>
      <ListInput
        name="preset"
        label={$t('Visual Preset')}
        style={{ marginBottom: 16 }}
        options={SourceFiltersService.views.presetFilterChoices}
        value={value}
        onChange={choose}
      />
    </Form>
  );
}
