/*
 * Shows the form that adds a filter of a chosen type to a source. Type and name are kept together
 * as one state: choosing a type proposes a name made from its description, and typing replaces the
 * name alone. Submitting passes the validator and then `add`, which waits for the command before
 * it reports the name through `onAdded`.
 */
import { Button, Flex } from 'antd';
import { useRef, useState } from 'react';
import { $t } from 'services/i18n';
import { Services } from 'views/services';
import { Form, ListInput, TextInput } from 'views/shared/inputs';

interface AddFilterFormProps {
  sourceId: string;
  onAdded: (name: string) => void;
}

export function AddFilterForm({ sourceId, onAdded }: AddFilterFormProps) {
  const { SourceFiltersService, EditorCommandsService } = Services;
  const types = SourceFiltersService.views.getTypesForSource(sourceId);
  const suggest = (name: string) => SourceFiltersService.views.suggestName(sourceId, name);
  // Undefined if the source has no such type. When it has no types at all, the form gives way to a
  // message.
  const propose = (type?: string) => {
    const found = types.find(other => other.type === type);
    return found && { type: found.type, name: suggest(found.description) };
  };
  const [filter, setFilter] = useState(() => propose(types.at(0)?.type));
  /** The form can be submitted again while its dialog fades. */
  const isSent = useRef(false);
  if (!filter) return <p>{$t('No filters are available for this source')}</p>;
  const { type, name } = filter;

  // A name is free if the service suggests it unchanged. An empty one is left to the `required`
  // rule. Once sent, the name belongs to the new filter itself, so a check would report it as
  // taken.
  async function validator(_rule: unknown, typed?: string) {
    if (!typed || isSent.current || suggest(typed) === typed) return;
    throw new Error($t('That name is already taken'));
  }

  async function add() {
    if (isSent.current) return;
    // Set before the wait, so that a second submit in the meantime returns at once.
    isSent.current = true;
    try {
      const { executeCommand } = EditorCommandsService.actions.return;
      await executeCommand('AddFilterCommand', sourceId, type, name);
    } catch (error) {
      // After a failure the form must accept another attempt; after success the flag stays set.
      isSent.current = false;
      throw error;
    }
    onAdded(name);
  }

  return (
    <Form requiredMark={false} style={{ marginTop: 24 }} onFinish={add}>
      <ListInput
        name="type"
        label={$t('Filter type')}
        options={types.map(({ type, description }) => ({ value: type, label: description }))}
        value={type}
        onChange={chosen => setFilter(propose(chosen))}
      />
      <TextInput
        name="name"
        label={$t('Filter name')}
        required
        rules={[{ validator }]}
        uncontrolled={false}
        value={name}
        onChange={typed => setFilter({ type, name: typed })}
      />
      <Flex justify="end">
        <Button type="primary" htmlType="submit">
          {$t('Add')}
        </Button>
      </Flex>
    </Form>
  );
}
