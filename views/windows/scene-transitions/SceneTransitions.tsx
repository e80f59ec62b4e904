import { Flex } from 'antd';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { ModalLayout } from 'views/shared/ModalLayout';
import { Tabs } from 'views/shared/Tabs';
import { ConnectionTable } from './ConnectionTable';
import { TransitionTable } from './TransitionTable';

/** How one scene gives way to another: the transitions, and which of them leads where. */
export default function SceneTransitions() {
  const { ScenesService, WindowsService } = Services;
  const hasScenes = useStoreState(() => ScenesService.views.scenes.length > 1);
  const tabs = [
    { key: 'transitions', label: $t('Transitions'), children: <TransitionTable /> },
    { key: 'connections', label: $t('Connections'), children: <ConnectionTable /> },
  ];
  return (
    <ModalLayout
      hideCancel
      bodyStyle={{ padding: '0 20px 20px' }}
      onOk={() => WindowsService.actions.closeChildWindow()}
    >
      {hasScenes ? (
        <Tabs tabs={tabs} />
      ) : (
        <Flex align="center" justify="center" style={{ height: '100%' }}>
          {$t('You need at least 2 scenes to edit transitions.')}
        </Flex>
      )}
    </ModalLayout>
  );
}
