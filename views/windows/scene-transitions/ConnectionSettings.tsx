import type { TransitionConnection } from 'services/transitions';
import { Services } from 'views/services';
import { Form, ListInput } from 'views/shared/inputs';
import { findChoice, useConnectionChoices } from './use-connection-choices';

export function ConnectionSettings({ connection }: { connection: TransitionConnection }) {
  const { actions } = Services.EditorCommandsService;
  return (
    <Form>
      {useConnectionChoices().map(({ field, title, choices }) => (
        <ListInput
          key={field}
          name={field}
          label={title}
          options={[...new Set([...choices, findChoice(choices, connection[field])])]}
          value={connection[field]}
          onChange={id =>
            actions.executeCommand('EditConnectionCommand', connection.id, { [field]: id })
          }
        />
      ))}
    </Form>
  );
}
