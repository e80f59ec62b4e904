import type { ELayoutElement, LayoutSlot } from 'services/layout/layout-data';
import { defaultTabId, type LayoutTab } from 'services/layout/tabs';
import { Services } from 'views/services';
import { injectState, useModule } from 'views/store';
import { placeElement } from './arrangement';

const draftOf = ({ currentLayout, slottedElements }: LayoutTab) => ({
  currentLayout,
  slottedElements: structuredClone(slottedElements),
  browserUrl: slottedElements.Browser?.src ?? '',
});

/** What is edited on the page. Tabs come and go at once; everything else waits for `save`. */
class LayoutEditorModule {
  state = injectState({ ...draftOf(Services.LayoutService.views.currentTab), showModal: false });

  get currentTab() {
    return Services.LayoutService.state.currentTab;
  }

  /** Drops what has not been saved. */
  setCurrentTab(id: string) {
    Services.LayoutService.actions.setCurrentTab(id);
    this.state.update(draftOf(Services.LayoutService.state.tabs[id]));
  }

  handleElementDrag(element: ELayoutElement, slot: LayoutSlot | null) {
    this.state.setSlottedElements(placeElement(this.state.slottedElements, element, slot));
  }

  async addTab(name: string, icon: string) {
    this.setCurrentTab(await Services.LayoutService.actions.return.addTab(name, icon));
    this.state.setShowModal(false);
  }

  async removeCurrentTab() {
    await Services.LayoutService.actions.return.removeCurrentTab();
    this.setCurrentTab(defaultTabId);
  }

  async save() {
    const { LayoutService, NavigationService, SideNavService } = Services;
    const { currentLayout, slottedElements, browserUrl } = this.state;
    if (currentLayout !== LayoutService.views.currentTab.currentLayout) {
      await LayoutService.actions.return.changeLayout(currentLayout);
    }
    await LayoutService.actions.return.setSlots(slottedElements);
    // An empty one too: the user has taken the address away.
    if (slottedElements.Browser) await LayoutService.actions.return.setUrl(browserUrl);
    SideNavService.actions.setCurrentMenuItem(this.currentTab);
    NavigationService.actions.navigate('Studio');
  }
}

export const useLayoutEditor = () => useModule(LayoutEditorModule);
