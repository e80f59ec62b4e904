import type { CommandArguments, CommandName } from 'services/editor-commands/commands';
import { Services } from 'views/services';

export const getGlobalSelection = () => Services.SelectionService.views.globalSelection;

/** What a click on an entry calls to run the command. */
export function running<Name extends CommandName>(name: Name, ...args: CommandArguments<Name>) {
  return () => void Services.EditorCommandsService.actions.return.executeCommand(name, ...args);
}
