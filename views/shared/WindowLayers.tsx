import { getStartRecord } from 'shell/client/ipc';
import { useWindowReady } from 'views/windows/use-window-ready';
import { ModalsBelow } from './ModalsBelow';
import { MenuLayer } from './menus/MenuLayer';
import { useDialogsOfKit } from './modals/kit-dialogs';
import { MessageBoxes } from './modals/MessageBoxes';
import { ModalLayer } from './modals/ModalLayer';
import { useCovers } from './use-covers';

/** What any code may lay over the content of its window. */
export function WindowLayers() {
  const ready = useWindowReady();
  useDialogsOfKit();
  useCovers();
  return (
    <>
      <ModalLayer />
      {ready && <MessageBoxes />}
      {ready && getStartRecord().windowId === 'main' && <ModalsBelow />}
      {ready && <MenuLayer />}
    </>
  );
}
