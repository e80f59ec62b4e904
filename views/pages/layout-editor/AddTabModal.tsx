import { useState } from 'react';
import { $t } from 'services/i18n';
import { CardInput, Form, TextInput } from 'views/shared/inputs';
import { OpenModal } from 'views/shared/modals/OpenModal';
import { withinPage } from 'views/shared/modals/within-page';
import styles from './LayoutEditor.module.css';
import { useLayoutEditor } from './use-layout-editor';

const ICONS = [
  'icon-studio',
  'icon-widgets',
  'icon-settings-3-1',
  'icon-graph',
  'icon-lock',
  'icon-live-dashboard',
  'icon-ideas',
  'icon-wish-list',
  'icon-framed-poster',
  'icon-integrations-2',
  'icon-camera',
  'icon-audio',
].map(icon => ({ value: icon, label: icon }));

export function AddTabModal() {
  const { addTab, setShowModal } = useLayoutEditor();
  const [name, setName] = useState('');
  const [icon, setIcon] = useState('');
  const [isSaving, setSaving] = useState(false);
  const canSave = !!name.trim() && !!icon && !isSaving;

  async function save() {
    if (!canSave) return;
    setSaving(true);
    await addTab(name, icon).finally(() => setSaving(false));
  }

  return (
    <OpenModal
      centered
      className={styles.addTab}
      width={390}
      title={$t('Add Tab')}
      okText={$t('Save New Tab')}
      cancelText={$t('Cancel')}
      okButtonProps={{ disabled: !canSave }}
      onOk={save}
      onCancel={() => setShowModal(false)}
      getContainer={false}
      styles={withinPage}
    >
      <Form layout="vertical" onFinish={save}>
        <CardInput
          name="icon"
          label={$t('Icon')}
          isIcons
          options={ICONS}
          itemWidth={48}
          itemHeight={48}
          value={icon}
          onChange={setIcon}
        />
        <TextInput
          name="name"
          label={$t('Name')}
          uncontrolled={false}
          value={name}
          onChange={setName}
        />
      </Form>
    </OpenModal>
  );
}
