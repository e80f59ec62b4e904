/*
 * Hands the address of the alert box library and the API for its page to the shared store view,
 * which does the rest.
 */
import { Services } from 'views/services';
import { createAlertboxApi } from './library-api';
import { StoreView } from './StoreView';

export default function AlertboxLibrary({ params }: { params: { id?: string } }) {
  return (
    <StoreView
      params={params}
      getAddress={() => Services.UserService.actions.return.alertboxLibraryUrl(params.id)}
      createApi={createAlertboxApi}
      setLocale
    />
  );
}
