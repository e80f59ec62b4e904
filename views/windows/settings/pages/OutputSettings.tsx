import { createContext, Fragment, useContext, useEffect, useState } from 'react';
import { $translateIfExist } from 'services/i18n';
import { ObsForm, type SectionsProps } from 'views/shared/obs';
import { Tabs } from 'views/shared/Tabs';
import { ObsGenericSettingsForm } from '../ObsGenericSettingsForm';
import type { SettingsPageProps } from '../page-props';
import { useObsSettings } from '../use-obs-settings';
import { audioTab, findTab, getTab, listTabs } from './output-tabs';

const trackBox = { background: 'var(--shadow)', border: '1px solid var(--border)' };

const PageProps = createContext<SettingsPageProps>({ scanning: false, globalSearchStr: '' });

function ObsTabbedOutputFormGroup({ sections, onChange }: SectionsProps) {
  const { scanning, globalSearchStr } = useContext(PageProps);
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
