import type { CommandArguments } from 'services/editor-commands/commands';
import { $t } from 'services/i18n';
import {
  ETransitionType,
  TRANSITION_DURATION_MAX,
  type TransitionState,
} from 'services/transitions';
import { Services } from 'views/services';
import { Form, ListInput, NumberInput, TextInput } from 'views/shared/inputs';
import { ObsForm, useLiveRows } from 'views/shared/obs';

/** A word or a number is one step to undo, not one for each key. */
const typed = { uncontrolled: false, debounce: 500 };

/** A cut takes no time, and a stinger that of its film. */
const withoutDuration = [ETransitionType.Cut, ETransitionType.Stinger];

const findTransition = (id: string) => Services.TransitionsService.views.getTransition(id);

function edit(...[id, changes]: CommandArguments<'EditTransitionCommand'>) {
  if (!findTransition(id)) return;
  Services.EditorCommandsService.actions.executeCommand('EditTransitionCommand', id, changes);
}

/** Lives for one type, whose rows mean nothing to another. */
function TransitionProperties({ id, type }: TransitionState) {
  const { TransitionsService } = Services;
  const hasSameType = () => findTransition(id)?.type === type;
  const { rows } = useLiveRows({
    read: () => TransitionsService.getPropertiesFormData(id),
    changes: TransitionsService.transitionPropertiesChanged,
    isOwn: changedId => changedId === id,
  });
  return (
    <ObsForm
      layout="horizontal"
      value={rows}
      onChange={(edited, index) => hasSameType() && edit(id, { form: [edited[index]] })}
    />
  );
}

export function TransitionSettings({ transition }: { transition: TransitionState }) {
  const { id } = transition;
  const types = Services.TransitionsService.views.getTypes();
  return (
    <Form>
      <TextInput
        {...typed}
        name="name"
        label={$t('Name')}
        value={transition.name}
        onChange={name => edit(id, { name })}
      />
      <ListInput
        name="type"
        label={$t('Type')}
        options={types.map(({ title, value }) => ({ label: title, value }))}
        value={transition.type}
        onChange={type => edit(id, { type })}
      />
      {!withoutDuration.includes(transition.type) && (
        <NumberInput
          {...typed}
          name="duration"
          label={$t('Duration')}
          extra={$t('In milliseconds')}
          isInteger
          fullWidth
          min={0}
          max={TRANSITION_DURATION_MAX}
          value={transition.duration}
          onChange={duration => edit(id, { duration })}
        />
      )}
      <TransitionProperties key={transition.type} {...transition} />
    </Form>
  );
}
