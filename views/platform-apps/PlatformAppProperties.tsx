import { Button, Flex, Input } from 'antd';
import { $t } from 'services/i18n';
import { EAppPageSlot, findPage } from 'services/platform-apps';
import type { Source } from 'services/sources';
import { writeClipboardText } from 'shell/client/clipboard';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { Form, InputWrapper } from 'views/shared/inputs';

/** Stands above the properties of a source that belongs to an app. */
export default function PlatformAppProperties({ source }: { source: Source }) {
  const { NavigationService, PlatformAppsService, WindowsService } = Services;
  const appId = String(source.state.propertiesManagerSettings?.appId);
  const app = useStoreState(() => {
    const loaded = PlatformAppsService.views.getApp(appId);
    if (!loaded?.enabled) return undefined;
    const hasPage = !!findPage(loaded, EAppPageSlot.TopNav);
    return { name: loaded.manifest.name, isUnpacked: loaded.unpacked, hasPage };
  });
  if (!app) {
    return <p>{$t('This source belongs to an app that is not installed, or is disabled.')}</p>;
  }

  function openApp() {
    const params = { appId, sourceId: source.sourceId };
    NavigationService.actions.navigate('PlatformAppMainPage', params, appId);
    WindowsService.actions.closeChildWindow();
  }
  const url = app.isUnpacked && String(source.getSettings().url);

  return (
    <Form layout="horizontal">
      <InputWrapper label={$t('App')}>
        <Flex gap={8} align="center" justify="space-between">
          {app.name}
          {app.hasPage && <Button onClick={openApp}>{$t('Open App')}</Button>}
        </Flex>
      </InputWrapper>
      {url && (
        <InputWrapper label={$t('URL')}>
          <Flex gap={8}>
            <Input.Password readOnly aria-label={$t('URL')} value={url} />
            <Button onClick={() => writeClipboardText(url)}>{$t('Copy')}</Button>
          </Flex>
        </InputWrapper>
      )}
    </Form>
  );
}
