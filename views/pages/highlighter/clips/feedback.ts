import { getAddress } from 'services/hosts';
import { openExternal } from 'shell/client/external';

export const openFeedbackForm = () =>
  openExternal(getAddress('helpCenter', '/hc/requests/new?topic=highlighter'));
