import { useState } from 'react';
import { $t } from 'services/i18n';
import { ETransitionType, type TransitionState } from 'services/transitions';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { IconButton } from 'views/shared/IconButton';
import { showMessageBox } from 'views/shared/modals';
import { EditedTable } from './EditedTable';
import { TransitionSettings } from './TransitionSettings';

export function TransitionTable() {
  const { TransitionsService, EditorCommandsService: commands } = Services;
  const { transitions, defaultTransitionId } = useStoreState(() => TransitionsService.state);
  const [locks] = useState(() => TransitionsService.getLockedStates());
  const types = TransitionsService.views.getTypes();

  function remove({ id }: TransitionState) {
    if (transitions.length > 1) commands.executeCommand('RemoveTransitionCommand', id);
    else void showMessageBox({ message: $t('You need at least 1 transition.') });
  }

  function renderDefault({ id }: TransitionState) {
    const isDefault = id === defaultTransitionId;
    return (
      <IconButton
        icon={isDefault ? 'fas fa-circle' : 'far fa-circle'}
        title={$t('Default')}
        placement={false}
        active={isDefault}
        style={{ width: '100%', color: isDefault ? 'var(--teal)' : undefined }}
        onClick={() => commands.executeCommand('SetDefaultTransitionCommand', id)}
      />
    );
  }

  return (
    <EditedTable<TransitionState>
      rows={transitions}
      texts={{ add: $t('Add Transition'), settings: $t('Transition Settings') }}
      columns={[
        {
          title: $t('Default'),
          width: 90,
          align: 'center',
          // All of the width, for words such as "Alapértelmezett".
          onHeaderCell: () => ({ style: { paddingInline: 0 } }),
          render: renderDefault,
        },
        { title: $t('Name'), dataIndex: 'name', ellipsis: true },
        {
          title: $t('Transition Type'),
          render: ({ type }) => types.find(({ value }) => value === type)?.title,
        },
      ]}
      findLock={({ id }) =>
        locks[id]
          ? $t('This scene transition is managed by an App and cannot be edited.')
          : undefined
      }
      renderSettings={transition => <TransitionSettings transition={transition} />}
      onAdd={() =>
        commands.executeCommand('CreateTransitionCommand', ETransitionType.Cut, 'New Transition')
      }
      onRemove={remove}
    />
  );
}
