import { $t } from 'services/i18n';
import type { TransitionConnection } from 'services/transitions';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { IconButton } from 'views/shared/IconButton';
import { ConnectionSettings } from './ConnectionSettings';
import { EditedTable } from './EditedTable';
import { findChoice, useConnectionChoices } from './use-connection-choices';

const RedundancyMark = () => (
  <IconButton
    icon="icon-information"
    title={$t(
      'This connection is redundant because another connection already connects these scenes.',
    )}
    style={{ color: 'var(--info)', cursor: 'help' }}
  />
);

export function ConnectionTable() {
  const { TransitionsService, ScenesService, EditorCommandsService: commands } = Services;
  const connections = useStoreState(() => TransitionsService.state.connections);
  const columns = useConnectionChoices().map(({ field, title, choices }) => ({
    title,
    ellipsis: true,
    render: (connection: TransitionConnection) => findChoice(choices, connection[field]).label,
  }));

  function add() {
    const [from, to] = ScenesService.views.scenes;
    const [transition] = TransitionsService.state.transitions;
    return commands.executeCommand('CreateConnectionCommand', from.id, to.id, transition.id);
  }

  return (
    <EditedTable<TransitionConnection>
      rows={connections}
      columns={columns}
      texts={{
        add: $t('Add Connection'),
        settings: $t('Connection Settings'),
        empty: $t('Without a connection, every switch uses the default transition.'),
      }}
      renderMark={({ id }) =>
        TransitionsService.views.isConnectionRedundant(id) && <RedundancyMark />
      }
      renderSettings={connection => <ConnectionSettings connection={connection} />}
      onAdd={add}
      onRemove={({ id }) => commands.executeCommand('RemoveConnectionCommand', id)}
    />
  );
}
