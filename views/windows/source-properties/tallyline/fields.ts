import { $t } from 'services/i18n';
import type { TallylineDefinition, TallylineSettings, TemplateKey } from 'services/tallylines';
import { clamp } from 'util/clamp';
import { type FieldMetadata, metadata } from 'views/shared/inputs/metadata';

/** The inputs for the keys that the settings have, in their order. A key that we don't know has none. */
export function getFields(definition: TallylineDefinition, settings: TallylineSettings) {
  const template = (key: TemplateKey, title: string) => {
    const tokens = definition.settings?.[key]?.tokens;
    const tokenList = Array.isArray(tokens) ? tokens.join(' ') : '';
    const description = tokenList ? $t('Tokens: %{tokenList}', { tokenList }) : undefined;
    return metadata.text({ title, description, uncontrolled: false });
  };
  const showing = (title: string, always: string) =>
    metadata.list({
      title,
      allowEmpty: false,
      options: [
        { label: always, value: 'always' },
        { label: $t('Hide when inactive'), value: 'active' },
      ],
    });
  const fields: Record<string, FieldMetadata> = {
    format: template('format', $t('Label Template')),
    item_format: template('item_format', $t('Item Template')),
    item_separator: template('item_separator', $t('Item Separator')),
    limit: metadata.text({ title: $t('Item Limit'), uncontrolled: false }),
    duration: metadata.number({ title: $t('Duration'), isInteger: true, uncontrolled: false }),
    show_clock: showing($t('Show Clock'), $t('Always, show 0:00 when inactive')),
    show_count: showing($t('Show Count'), $t('Always, show 0 when inactive')),
    show_latest: showing($t('Show Latest'), $t('Always, show last person when inactive')),
    include_resubs: metadata.bool({ title: $t('Include Resubs') }),
  };
  return Object.fromEntries(Object.keys(settings).map(key => [key, fields[key] ?? {}]));
}

const bounds = { limit: [0, 100], duration: [1, Number.MAX_SAFE_INTEGER] };

/** With whole numbers that the service can use. An empty field stays empty. */
export function withinBounds(settings: TallylineSettings): TallylineSettings {
  const bounded = { ...settings };
  for (const [key, [least, most]] of Object.entries(bounds)) {
    const text = String(settings[key] ?? '');
    if (text) bounded[key] = clamp(Number.parseInt(text, 10) || least, least, most);
  }
  return bounded;
}
