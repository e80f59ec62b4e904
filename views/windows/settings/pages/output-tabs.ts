import { $translateIfExistWithCheck } from 'services/i18n';
import type { ObsFormSection } from 'services/settings/form-sections';
import { hasMatch } from '../search/page-text';

/** The sections of all tracks share it. */
export const audioTab = 'Audio';
const audioTabPosition = 2;

/** None for what stands above the tabs. */
export function getTab({ nameSubCategory: name }: ObsFormSection): string | undefined {
  if (name === 'Untitled') return undefined;
  return name.startsWith('Audio - Track') ? audioTab : name;
}

export const listTabs = (sections: ObsFormSection[]) =>
  sections
    .flatMap(section => getTab(section) ?? [])
    .filter(tab => tab !== audioTab)
    .toSpliced(audioTabPosition, 0, audioTab);

/** The tab that shows a searched text: the current one, unless only another has it. */
export function findTab(sections: ObsFormSection[], searched: string, current: string): string {
  // The rows' have been translated already.
  const getNames = ({ nameSubCategory, parameters }: ObsFormSection) => [
    nameSubCategory,
    ...parameters.filter(row => row.visible).map(row => row.description),
  ];
  const tabs = sections
    .filter(getTab)
    .filter(section =>
      getNames(section).some(name => hasMatch($translateIfExistWithCheck(name), searched)),
    )
    .map(getTab);
  return tabs.includes(current) ? current : (tabs[0] ?? current);
}
