import { Services } from 'views/services';
import type { FormLayout } from 'views/shared/inputs/Form';
import { ObsForm, useLiveRows } from 'views/shared/obs';

/** Never the address, which holds the user's token. */
export const browserSourceProperties = [
  'width',
  'height',
  'css',
  'refreshnocache',
  'reroute_audio',
  'restart_when_active',
  'shutdown',
  'fps_custom',
  'fps',
];

// Each change loads the page anew.
const typed = { debounce: 500 };
const extraProps = { width: typed, height: typed, css: typed, fps: typed };

interface SourcePropertiesFormProps {
  sourceId: string;
  names: string[];
  layout?: FormLayout;
}

/** The named properties of a widget's source, in that order. */
export function SourcePropertiesForm({
  sourceId,
  names,
  layout = 'horizontal',
}: SourcePropertiesFormProps) {
  const { SourcesService } = Services;
  const { rows } = useLiveRows({
    read: () => SourcesService.getPropertiesFormData(sourceId),
    changes: SourcesService.sourceUpdated,
    isOwn: updated => updated.sourceId === sourceId,
  });
  return (
    <ObsForm
      layout={layout}
      value={names.flatMap(name => rows.filter(row => row.name === name))}
      extraProps={extraProps}
      onChange={(edited, index) =>
        SourcesService.views.getSource(sourceId)?.setPropertiesFormData([edited[index]])
      }
    />
  );
}
