/*
 * Shows the library of overlays in the shared store view. The section, item and install parameters
 * go into the address, and a change in one of them makes the view open the store anew.
 */
import { Services } from 'views/services';
import { createOverlaysApi } from './library-api';
import { StoreView } from './StoreView';

interface BrowseOverlaysParams {
  /** A section, such as "overlays" or "collectibles". */
  type?: string;
  id?: string;
  install?: string;
}

export default function BrowseOverlays({ params }: { params: BrowseOverlaysParams }) {
  const { type, id, install } = params;
  return (
    <StoreView
      params={params}
      getAddress={() => Services.UserService.actions.return.overlaysUrl(type, id, install)}
      createApi={createOverlaysApi}
      setLocale
      opensDevTools
    />
  );
}
