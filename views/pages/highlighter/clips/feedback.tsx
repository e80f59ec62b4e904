import { Button } from 'antd';
import { getAddress, hasHost } from 'services/hosts/addresses';
import { $t } from 'services/i18n';
import { openExternal } from 'shell/client/external';

export const hasFeedbackForm = () => hasHost('helpCenter');

export const openFeedbackForm = () =>
  openExternal(getAddress('helpCenter', '/hc/requests/new?topic=highlighter'));

export const FeedbackButton = () =>
  hasFeedbackForm() && (
    <Button
      type="text"
      icon={<i className="icon-community" aria-hidden />}
      onClick={openFeedbackForm}
    >
      {$t('Share feedback')}
    </Button>
  );
