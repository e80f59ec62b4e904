import { getStartRecord } from 'shell/client/ipc';
import ChildWindow from './ChildWindow';
import Main from './Main';
import OneOffWindow from './OneOffWindow';

/** The root view that belongs to this window's role. */
export function WindowRoot() {
  switch (getStartRecord().windowId) {
    case 'main':
      return <Main />;
    case 'child':
      return <ChildWindow />;
    default:
      return <OneOffWindow />;
  }
}
