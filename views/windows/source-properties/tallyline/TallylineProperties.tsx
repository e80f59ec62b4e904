import { App } from 'antd';
import { useEffect, useMemo, useRef, useState } from 'react';
import { getFailureText } from 'services/api/failure-text';
import { $t } from 'services/i18n';
import { ENotificationType } from 'services/notifications/records';
import type { Source } from 'services/sources';
import type { TallylineDefinition, TallylineSettings } from 'services/tallylines';
import { onUnload } from 'util/on-unload';
import { useDebounce } from 'views/hooks/timing';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { Form, FormFactory, InputWrapper, SectionedMultiselectInput } from 'views/shared/inputs';
import { getFields, withinBounds } from './fields';
import { getPreview } from './preview';
import styles from './TallylineProperties.module.css';

const savePause = 1000;

interface Label {
  definition: TallylineDefinition;
  settings: TallylineSettings;
}

const getCategories = () => Object.values(Services.TallylinesService.state.definitions ?? {});

const getSettingsName = ({ name, settings }: TallylineDefinition) => settings?.settingsStat ?? name;

function readLabel(source: Source): Label {
  const { statname } = source.getPropertiesManagerSettings();
  const definition = Services.TallylinesService.getDefinition(String(statname));
  const stored = Services.TallylinesService.getSettingsForStat(getSettingsName(definition));
  const keys = definition.settings?.settingsWhitelist ?? Object.keys(stored);
  const entries = keys.filter(key => key in stored).map(key => [key, stored[key]]);
  return { definition, settings: Object.fromEntries(entries) };
}

/** Saves after a pause, or when the view goes. `onSent` gets the label as it was sent. */
function useSaving(onSent: (label: Label) => void) {
  const { message } = App.useApp();
  const isShown = useRef(true);
  const saveSoon = useDebounce(savePause, ({ definition, settings }: Label) => {
    const bounded = withinBounds(settings);
    onSent({ definition, settings: bounded });
    Services.TallylinesService.actions.return
      .setSettingsForStat(getSettingsName(definition), bounded)
      .catch(failure => {
        console.warn('The settings of a Tallyline were not saved:', getFailureText(failure));
        const text = $t('Save failed, something went wrong.');
        if (isShown.current) return void message.error(text);
        Services.NotificationsService.actions.push({
          type: ENotificationType.WARNING,
          message: `${definition.label}: ${text}`,
        });
      });
  });
  useEffect(() => {
    isShown.current = true;
    const cancel = onUnload(saveSoon.flush);
    return () => {
      isShown.current = false;
      cancel();
      saveSoon.flush();
    };
  }, [saveSoon]);
  return saveSoon;
}

function Preview({ label }: { label: Label }) {
  const lines = useMemo(() => getPreview(label.definition.name, label.settings), [label]);
  if (lines.length === 0) return null;
  return (
    <InputWrapper
      label={$t('Preview')}
      extra={$t('Note: Actual label text may take up to 60 seconds to update')}
    >
      <div className={styles.preview}>{lines.join('\n')}</div>
    </InputWrapper>
  );
}

/** Chooses the statistic of a text source, and edits how the maker's service writes it. */
export default function TallylineProperties({ source }: { source: Source }) {
  // After a login the service may still be telling them.
  const areKnown = useStoreState(() => getCategories().length > 0);
  return areKnown && <LabelForm source={source} />;
}

function LabelForm({ source }: { source: Source }) {
  const [label, setLabel] = useState(() => readLabel(source));
  const saveSoon = useSaving(setLabel);
  const { definition, settings } = label;
  const sections = getCategories();
  if (!sections.some(({ files }) => files.some(({ name }) => name === definition.name))) {
    sections.push({ label: $t('Other Options'), files: [definition] });
  }

  function choose(statname: string | null) {
    saveSoon.flush();
    source.setPropertiesManagerSettings({ statname });
    setLabel(readLabel(source));
  }

  const edit = (key: string) => (value: unknown) => {
    const edited = { definition, settings: { ...settings, [key]: value } };
    setLabel(edited);
    saveSoon(edited);
  };

  return (
    <Form name="tallyline" className={styles.panel}>
      <SectionedMultiselectInput
        name="statname"
        label={$t('Label Type')}
        allowEmpty={false}
        options={sections.map(({ label, files }) => ({
          label,
          options: files.map(({ label, name }) => ({ label, value: name })),
        }))}
        value={definition.name}
        onChange={choose}
      />
      <FormFactory
        key={definition.name}
        metadata={getFields(definition, settings)}
        values={settings}
        onChange={edit}
      />
      <Preview label={label} />
    </Form>
  );
}
