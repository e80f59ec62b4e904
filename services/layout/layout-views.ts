import { ViewHandler } from 'services/core';
import { $t } from 'services/i18n';
import { isDeepEqual } from 'util/deep-equal';
import { type ELayout, type ELayoutElement, ELEMENT_DATA, LAYOUT_DATA } from './layout-data';
import { aggregateMinimum, calculateColumnTotal, calculateMinimum } from './minimums';
import { createTab, defaultTabId, type LayoutState } from './tabs';

export class LayoutViews extends ViewHandler<LayoutState> {
  calculateMinimum = calculateMinimum;
  aggregateMinimum = aggregateMinimum;
  calculateColumnTotal = calculateColumnTotal;

  get currentTab() {
    return this.state.tabs[this.state.currentTab];
  }

  /** The name of the current tab's layout view. */
  get component() {
    return LAYOUT_DATA[this.currentTab.currentLayout].component;
  }

  /** The user has neither arranged the editor nor made a tab. */
  get isUntouched() {
    const { [defaultTabId]: tab, ...others } = this.state.tabs;
    return Object.keys(others).length === 0 && isDeepEqual(tab, createTab(tab.name));
  }

  get elementsToRender() {
    const { slottedElements } = this.currentTab;
    const elements = Object.keys(slottedElements) as ELayoutElement[];
    return elements.filter(element => slottedElements[element]?.slot);
  }

  /** The tabs as entries of the side navigation. */
  get studioTabs() {
    return Object.entries(this.state.tabs).map(([id, { name, icon }]) => ({
      key: id,
      target: id,
      title: (id !== defaultTabId && name) || $t('Editor'),
      icon,
      trackingTarget: id === defaultTabId ? 'editor' : 'custom',
    }));
  }

  elementTitle(element?: ELayoutElement) {
    return element && ELEMENT_DATA()[element].title;
  }

  elementComponent(element?: ELayoutElement) {
    return element ? ELEMENT_DATA()[element].component : '';
  }

  className(layout: ELayout) {
    return LAYOUT_DATA[layout].className;
  }
}
