import type { CommandArguments, CommandName } from 'services/editor-commands/commands';
import type { SceneNode } from 'services/scenes';
import type { Selection } from 'services/selection';
import { Services } from 'views/services';

export const getGlobalSelection = () => Services.SelectionService.views.globalSelection;

/** The node that is selected alone, but for what is in it and its partner on the other canvas. */
export function getOnlyNode(selection: Selection): SceneNode | undefined {
  const [first, ...others] = selection.withoutPartners().getRootNodes();
  return others.length === 0 ? first : undefined;
}

/** What a click on an entry calls to run the command. */
export function running<Name extends CommandName>(name: Name, ...args: CommandArguments<Name>) {
  return () => void Services.EditorCommandsService.actions.return.executeCommand(name, ...args);
}
