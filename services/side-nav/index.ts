import { mutation, StatefulService, ViewHandler } from 'services/core';
import { ESideNavKey } from './menu-data';

export { ESideNavKey, ProtocolLinkKeyMap } from './menu-data';

interface SideNavState {
  /** Wide, with titles. */
  isOpen: boolean;
  /** An entry's key or the id of an app. */
  currentMenuItem: string;
}

class SideNavViews extends ViewHandler<SideNavState> {
  get isOpen() {
    return this.state.isOpen;
  }
}

/** The menu at the left of the main window. */
export class SideNavService extends StatefulService<SideNavState> {
  static override initialState: SideNavState = {
    isOpen: false,
    currentMenuItem: ESideNavKey.Editor,
  };

  override get views() {
    return new SideNavViews(this.state);
  }

  setCurrentMenuItem(key: string) {
    this.SET_CURRENT_MENU_ITEM(key);
  }

  @mutation()
  private SET_CURRENT_MENU_ITEM(key: string) {
    this.state.currentMenuItem = key;
  }
}
