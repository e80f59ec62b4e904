import { Alert, Button, type InputRef, Menu } from 'antd';
import { type ComponentProps, useEffect, useRef, useState } from 'react';
import { getFailureText } from 'services/api/failure-text';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { useChildWindowParams } from 'views/hooks/use-window-params';
import { Services } from 'views/services';
import Display from 'views/shared/Display';
import { Form, isFormValid, SwitchInput, TextInput, useForm } from 'views/shared/inputs';
import { ModalLayout } from 'views/shared/ModalLayout';
import { showMessageBox } from 'views/shared/modals';
import { Scrollable } from 'views/shared/Scrollable';
import styles from './AddSource.module.css';
import {
  createSource,
  findCandidates,
  proposeName,
  type SourceRequest,
  showNextStep,
} from './source-request';

const close = () => Services.WindowsService.actions.closeChildWindow();

interface ExistingSourcesProps {
  candidates: { key: string; label: string }[];
  selectedId?: string;
  onSelect: (sourceId: string) => void;
  isRecommended: boolean;
}

function ExistingSources({
  candidates,
  selectedId,
  onSelect,
  isRecommended,
}: ExistingSourcesProps) {
  return (
    <div className={styles.existing}>
      <div>
        <h4>
          {$t('Add Existing Source')}
          {isRecommended && <span className={styles.recommended}>{$t('Recommended')}</span>}
        </h4>
        <Scrollable className={styles.list}>
          <Menu
            aria-label={$t('Add Existing Source')}
            items={candidates}
            selectedKeys={selectedId ? [selectedId] : []}
            onClick={({ key }) => onSelect(key)}
          />
        </Scrollable>
      </div>
      {selectedId && (
        <Display sourceId={selectedId} style={{ flex: 'none', width: 200, height: 200 }} />
      )}
    </div>
  );
}

function NameField(props: Pick<ComponentProps<typeof TextInput>, 'value' | 'onChange'>) {
  const field = useRef<InputRef>(null);
  // Typing replaces the proposal.
  useEffect(() => field.current?.focus({ cursor: 'all' }), []);
  return (
    <TextInput
      {...props}
      name="newSourceName"
      label={$t('Please enter the name of the source')}
      uncontrolled={false}
      required
      inputRef={field}
    />
  );
}

/** Adds a source of one kind to the active scene: one that exists, or a new one under a name. */
export default function AddSource() {
  const { EditorCommandsService, ScenesService } = Services;
  const request = useChildWindowParams<SourceRequest>();
  const candidates = useStoreState(() =>
    findCandidates(request).map(({ sourceId, name }) => ({ key: sourceId, label: name })),
  );
  const [name, setName] = useState(() => proposeName(request));
  const [overrideExistingSource, setOverrideExistingSource] = useState(false);
  const [chosenId, setChosenId] = useState<string>();
  const [failure, setFailure] = useState('');
  const form = useForm();
  /** Stays set until the window is gone, so that a second press adds nothing. */
  const isAdding = useRef(false);
  /** The new source is a candidate a moment before this window is replaced. */
  const [isCreating, setCreating] = useState(false);

  const selectedSourceId = (candidates.find(({ key }) => key === chosenId) ?? candidates.at(0))
    ?.key;
  const isScene = request.sourceType === 'scene';
  const canCreateNew = !isScene && candidates.length > 0;
  const isNewSource = !isScene && (overrideExistingSource || isCreating || !canCreateNew);

  async function addNew() {
    const scene = ScenesService.views.activeScene;
    if (!scene || !(await isFormValid(form)) || isAdding.current) return;
    isAdding.current = true;
    setCreating(true);
    setFailure('');
    try {
      showNextStep(await createSource(request, name, scene.id));
    } catch (error) {
      console.warn('A source could not be added:', error);
      setFailure(getFailureText(error));
      setCreating(false);
      isAdding.current = false;
    }
  }

  function addExisting() {
    const scene = ScenesService.views.activeScene;
    if (!scene || !selectedSourceId || isAdding.current) return;
    if (!scene.canAddSource(selectedSourceId)) {
      void showMessageBox({
        type: 'error',
        title: $t('Error'),
        message: $t(
          'Unable to add a source: the scene you are trying to add already contains your current scene',
        ),
      });
      return;
    }
    isAdding.current = true;
    EditorCommandsService.actions.executeCommand(
      'CreateExistingItemCommand',
      scene.id,
      selectedSourceId,
    );
    close();
  }

  const footer = (
    <>
      {canCreateNew && (overrideExistingSource || !isCreating) && (
        <SwitchInput
          name="overrideExistingSource"
          label={$t('Add a new source instead')}
          layout="horizontal"
          className={styles.switch}
          value={overrideExistingSource}
          onChange={setOverrideExistingSource}
        />
      )}
      <Button onClick={close}>{$t('Cancel')}</Button>
      <Button type="primary" loading={isCreating} onClick={isNewSource ? addNew : addExisting}>
        {$t('Add Source')}
      </Button>
    </>
  );

  return (
    <ModalLayout footer={footer} bodyStyle={{ paddingBlock: 16 }}>
      {isNewSource ? (
        <Form
          name="addNewSourceForm"
          layout="vertical"
          form={form}
          requiredMark={false}
          onFinish={addNew}
        >
          <h4>{$t('Add New Source')}</h4>
          <NameField value={name} onChange={setName} />
          {failure && (
            <Alert
              type="error"
              showIcon
              title={$t('Unable to add a source: %{reason}', { reason: failure })}
            />
          )}
        </Form>
      ) : (
        <ExistingSources
          candidates={candidates}
          selectedId={selectedSourceId}
          onSelect={setChosenId}
          isRecommended={request.sourceAddOptions?.propertiesManager === 'widget'}
        />
      )}
    </ModalLayout>
  );
}
