/*
 * Shows a source's picture above the form of its properties, preceded by a panel of its own if one
 * is registered for it. `useLiveRows` supplies the rows: it is told how to read them, which event
 * announces changes and which of those concern this source. An edit sends its row as a command,
 * and the panel can ask for the rows to be read again through `reload`.
 */
import { useState } from 'react';
import type { ObsFormField } from 'services/settings/form-fields';
import { useCloseOnSourceRemoval } from 'views/hooks/use-close-on-source-removal';
import { useChildWindowParams } from 'views/hooks/use-window-params';
import { hasView, NamedView } from 'views/registry/NamedView';
import { Services } from 'views/services';
import Display from 'views/shared/Display';
import { ModalLayout } from 'views/shared/ModalLayout';
import { ObsForm, useLiveRows } from 'views/shared/obs';
import { Scrollable } from 'views/shared/Scrollable';

/** Half an address must not be loaded. */
const pageProps = { url: { debounce: 1000 } };

/** Edits what the engine knows of one source. Each edit counts at once, and can be undone. */
export default function SourceProperties() {
  const { SourcesService, EditorCommandsService, UsageStatisticsService } = Services;
  const sourceId = useChildWindowParams<string>('sourceId');
  const findSource = () => SourcesService.views.getSource(sourceId);
  // Found once, so a later removal doesn't take the object away from the display and the panel.
  // `edit` calls `findSource` again because it needs the present state.
  const [source] = useState(findSource);
  const [panel] = useState(() => SourcesService.getPropertiesPanel(sourceId));
  const { rows, reload } = useLiveRows({
    read: () => SourcesService.getPropertiesFormData(sourceId),
    changes: SourcesService.sourceUpdated,
    isOwn: updated => updated.sourceId === sourceId,
  });
  useCloseOnSourceRemoval(sourceId);

  function edit(row: ObsFormField) {
    // An edit can arrive late, as the address of a browser source is held back for a second, and
    // the source may be gone by then.
    if (!findSource()) return;
    if (row.name === 'video_config') {
      UsageStatisticsService.actions.recordFeatureUsage('DShowConfigureVideo');
    }
    // Sends the edited row alone, so the values that the form holds for other rows aren't written
    // back.
    EditorCommandsService.executeCommand('EditSourcePropertiesCommand', sourceId, [row]);
  }

  return (
    <ModalLayout fixedChild={source && <Display sourceId={sourceId} />} bodyStyle={{ padding: 0 }}>
      <Scrollable style={{ height: '100%', padding: 24 }}>
        {panel && hasView(panel) && (
          <NamedView name={panel} componentProps={{ source, onUpdate: reload }} />
        )}
        <ObsForm
          layout="horizontal"
          value={rows}
          extraProps={source?.type === 'browser_source' ? pageProps : undefined}
          onChange={(edited, index) => edit(edited[index])}
        />
      </Scrollable>
    </ModalLayout>
  );
}
