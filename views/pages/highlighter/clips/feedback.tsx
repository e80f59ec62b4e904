import { Button } from 'antd';
import { getAddress } from 'services/hosts';
import { $t } from 'services/i18n';
import { openExternal } from 'shell/client/external';

export const openFeedbackForm = () =>
  openExternal(getAddress('helpCenter', '/hc/requests/new?topic=highlighter'));

export const FeedbackButton = () => (
  <Button
    type="text"
    icon={<i className="icon-community" aria-hidden />}
    onClick={openFeedbackForm}
  >
    {$t('Share feedback')}
  </Button>
);
