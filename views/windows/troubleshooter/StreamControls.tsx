import { $t } from 'services/i18n';
import type { ObsFormSection } from 'services/settings/form-sections';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { ObsForm, ObsFormGroup } from 'views/shared/obs';
import type { SectionsProps } from 'views/shared/obs/ObsFormGroup';
import { useFreshForms } from '../settings/use-fresh-forms';

/** The advanced mode of the outputs calls the video's bitrate by the last name. */
const shownRows = ['server', 'VBitrate', 'ABitrate', 'bitrate'];

const withOthersHidden = (section: ObsFormSection) => ({
  ...section,
  parameters: section.parameters.map(row => ({
    ...row,
    visible: row.visible && shownRows.includes(row.name),
  })),
});

const BareRows = ({ sections, onChange }: SectionsProps) =>
  sections.map(({ parameters }, index) => (
    <ObsForm key={parameters[0].name} value={parameters} onChange={rows => onChange(rows, index)} />
  ));

function CategoryForm({ category }: { category: 'Stream' | 'Output' }) {
  const { SettingsService } = Services;
  const sections = useStoreState(() => SettingsService.state[category]?.formData ?? []);
  return (
    <ObsFormGroup
      type={BareRows}
      value={sections.map(withOthersHidden)}
      onChange={edited => SettingsService.setSettings(category, edited)}
    />
  );
}

/** The settings that help against a poor connection. */
export function StreamControls() {
  useFreshForms();
  const isStreaming = useStoreState(() => Services.StreamingService.views.isStreaming);
  return (
    <>
      {isStreaming && <h4>{$t('Stop streaming to access these controls:')}</h4>}
      <CategoryForm category="Stream" />
      <CategoryForm category="Output" />
    </>
  );
}
