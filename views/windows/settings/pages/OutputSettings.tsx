import { createContext, Fragment, useContext, useEffect, useState } from 'react';
import { $t, $translateIfExist } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { ObsForm, type SectionsProps } from 'views/shared/obs';
import { Tabs } from 'views/shared/Tabs';
import { ObsGenericSettingsForm } from '../ObsGenericSettingsForm';
import type { SettingsPageProps } from '../page-props';
import { useObsSettings } from '../use-obs-settings';
import { audioTab, findTab, getTab, listTabs } from './output-tabs';

const trackBox = { background: 'var(--shadow)', border: '1px solid var(--border)' };

const PageProps = createContext<SettingsPageProps>({ scanning: false, globalSearchStr: '' });

function useTracksWarning() {
  const hasTooMany = useStoreState(() => Services.SettingsService.views.recordsTooManyTracks);
  if (!hasTooMany) return undefined;
  return (
    <span role="alert" style={{ color: 'var(--warning)' }}>
      {$t('An flv file holds one audio track only. Choose a single one, or another format.')}
    </span>
  );
}

function ObsTabbedOutputFormGroup({ sections, onChange }: SectionsProps) {
  const { scanning, globalSearchStr } = useContext(PageProps);
  const extraProps = { RecTracks: { extra: useTracksWarning() } };
  const tabs = listTabs(sections);
  const [currentTab, setCurrentTab] = useState(tabs[0]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new search text turns to another tab
  useEffect(() => setCurrentTab(tab => findTab(sections, globalSearchStr, tab)), [globalSearchStr]);

  return (
    <section className="section">
      {sections.map((section, index) => {
        const { nameSubCategory: name, parameters } = section;
        const tab = getTab(section);
        if (tab && tab !== currentTab && !scanning) return null;
        const form = (
          <ObsForm
            key={name}
            name={name}
            value={parameters}
            extraProps={extraProps}
            onChange={rows => onChange(rows, index)}
          />
        );
        return tab === audioTab ? (
          <section key={name} className="section" style={trackBox}>
            <h2>{$translateIfExist(name)}</h2>
            {form}
          </section>
        ) : (
          <Fragment key={name}>
            {form}
            {!tab && <Tabs tabs={tabs} value={currentTab} onChange={setCurrentTab} />}
          </Fragment>
        );
      })}
    </section>
  );
}

export function OutputSettings(props: SettingsPageProps) {
  const mode = useObsSettings().settingsFormData[0]?.parameters[0]?.currentValue;
  return (
    <PageProps value={props}>
      <ObsGenericSettingsForm type={mode === 'Simple' ? 'collapsible' : ObsTabbedOutputFormGroup} />
    </PageProps>
  );
}
