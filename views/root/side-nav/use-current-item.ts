import { EMenuItemKey } from 'services/side-nav';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';

/** The key of the item to mark. Much of the studio leads to or from the editor and names no item. */
export function useCurrentItem(): string | null {
  const { currentPage } = useRealmObject(Services.NavigationService.state);
  const item = useStoreState(() => Services.SideNavService.views.currentMenuItem);
  if (currentPage === 'Studio') return EMenuItemKey.Editor;
  return item === EMenuItemKey.Editor ? null : item;
}
