/*
 * Asks for a new name for the source given in the window's parameters, starting from its present
 * one, or from nothing if it is gone.
 */
import { $t } from 'services/i18n';
import { useChildWindowParams } from 'views/hooks/use-window-params';
import { Services } from 'views/services';
import { NameDialog } from './NameDialog';

export default function RenameSource() {
  const { SourcesService, EditorCommandsService } = Services;
  const sourceId = useChildWindowParams<string>('sourceId');

  // The command is awaited so that its failure reaches NameDialog, which then stays open.
  async function submit(name: string) {
    const { executeCommand } = EditorCommandsService.actions.return;
    await executeCommand('RenameSourceCommand', sourceId, name);
  }

  return (
    <NameDialog
      label={$t('Please enter the name of the source')}
      proposeName={() => SourcesService.views.getSource(sourceId)?.name ?? ''}
      onSubmit={submit}
    />
  );
}
