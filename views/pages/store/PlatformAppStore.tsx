/*
 * Embeds the app store and gives its page an API for payments, links, app reloads and navigation.
 * Requests that the page makes are watched as well, so that an uninstall done there refreshes the
 * studio's own list. The address the view reports decides whether the extra block for the detector
 * shows: it needs the installed apps page and an installed detector.
 */
import { Button } from 'antd';
import { useState } from 'react';
import { getAddress } from 'services/hosts';
import { $t } from 'services/i18n';
import { EMenuItemKey } from 'services/side-nav';
import type { EmbeddedPage } from 'shell/client/embedded-page';
import { Services } from 'views/services';
import styles from './Store.module.css';
import { openWebAddress, StoreView } from './StoreView';

interface PlatformAppStoreParams {
  appId?: string;
  /** A section, such as "profile". */
  type?: string;
}

/**
 * Tested against the path alone, so a query doesn't matter: "/api/v1/app/12/uninstall" matches,
 * "/api/v1/app/12/uninstall/x" doesn't.
 */
const uninstallPath = /^\/api\/v1\/app\/[^/]+\/uninstall$/;

function createStoreApi(page: EmbeddedPage) {
  const { NavigationService, PlatformAppStoreService, PlatformAppsService } = Services;
  // The callback that the page registered last. It comes from the page as an unknown value, hence
  // the check before the call.
  let onPayment: unknown;
  const payments = PlatformAppStoreService.paypalAuthorized.subscribe(() => {
    if (typeof onPayment === 'function') onPayment();
  });
  // The subscription belongs to this one page. Left open, it would go on calling into a page that
  // is gone.
  page.on('destroyed', () => payments.unsubscribe());
  page.on('request-answered', address => {
    if (uninstallPath.test(new URL(address).pathname)) {
      PlatformAppsService.actions.refreshProductionApps();
    }
  });

  return {
    reloadProductionApps: () => PlatformAppsService.actions.loadProductionApps(),
    openLinkInBrowser: openWebAddress,
    onPaypalAuthSuccess(callback: unknown) {
      onPayment = callback;
      PlatformAppStoreService.actions.bindsWindowCallback();
    },
    navigateToApp: (appId: unknown) => NavigationService.actions.navigateApp(String(appId)),
  };
}

/** The store of apps. Below its installed ones stands the detector, which it doesn't know. */
export default function PlatformAppStore({ params }: { params: PlatformAppStoreParams }) {
  const { HighlighterService, NavigationService, UserService } = Services;
  const [currentUrl, setCurrentUrl] = useState('');
  // Read once on mount. Later changes in the service don't reach it, so `uninstall` must clear it
  // by hand.
  const [hasDetector, setHasDetector] = useState(
    () => !!HighlighterService.views.highlighterVersion,
  );

  const uninstall = () => {
    setHasDetector(false);
    HighlighterService.actions.uninstallAiHighlighter();
  };
  const open = () =>
    NavigationService.actions.navigate(
      'Highlighter',
      { view: 'settings' },
      EMenuItemKey.Highlighter,
    );

  return (
    <div className={styles.page}>
      <StoreView
        params={params}
        getAddress={() => UserService.views.appStoreUrl(params)}
        createApi={createStoreApi}
        options={{ watchedRequests: getAddress('platform', '/api/v1/app/') }}
        emitUrlChange={setCurrentUrl}
        opensDevTools
      />
      {hasDetector && currentUrl.includes('installed-apps') && (
        <div className={styles.otherApps}>
          <h2>{$t('Other installed apps:')}</h2>
          <div className={styles.otherApp}>
            <b>{$t('AI Highlighter')}</b>
            <span className={styles.maker}>{$t('by Quillmarch')}</span>
            <Button onClick={uninstall}>{$t('Uninstall')}</Button>
            <Button type="primary" onClick={open}>
              {$t('Open')}
            </Button>
          </div>
        </div>
      )}
    </div>
  );
}
