/*
 * Loads a store into an embedded browser after asking for its address. StoreView only computes a
 * key, and a new key replaces the Visit below it, which starts again without an address. Visit
 * asks once, shows a status page while it waits or when there is no address, then mounts the
 * browser and connects the page to its API. A retry raises the attempt, which changes the key and
 * so runs the whole path again.
 */
import { type ComponentProps, useEffect, useEffectEvent, useState } from 'react';
import { Utils } from 'services/utils';
import type { EmbeddedPage } from 'shell/client/embedded-page';
import { openExternal } from 'shell/client/external';
import { type GuestApi, GuestApiHandler } from 'shell/client/guest-api-handler';
import { isTestRun } from 'util/build-mode';
import { isUrl } from 'util/requests';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { Services } from 'views/services';
import BrowserView, { PageStatus } from 'views/shared/BrowserView';
import styles from './Store.module.css';

type ViewProps = ComponentProps<typeof BrowserView>;

interface StoreViewProps extends Pick<ViewProps, 'options' | 'setLocale' | 'emitUrlChange'> {
  /** Others open the store anew. */
  params: object;
  /** Undefined when the maker's service gives none. */
  getAddress(): Promise<string | undefined>;
  createApi(page: EmbeddedPage): GuestApi;
  /** For developers, after each load. */
  opensDevTools?: boolean;
}

/**
 * The address may come from the embedded page, so it is taken as unknown. Whatever isn't a string
 * with a URL is dropped without an error.
 */
export function openWebAddress(address: unknown) {
  if (typeof address === 'string' && isUrl(address)) openExternal(address);
}

/** One of the maker's stores. Its address signs in only once, so each load asks for a new one. */
export function StoreView(props: StoreViewProps) {
  const { theme } = useRealmObject(Services.CustomizationService.state);
  const [attempt, setAttempt] = useState(0);
  // Compares the parameters by content: a new object with equal values keeps the visit, while
  // another theme or attempt ends it.
  const key = JSON.stringify([props.params, theme, attempt]);
  return <Visit key={key} {...props} onRetry={() => setAttempt(attempt + 1)} />;
}

function Visit(props: StoreViewProps & { onRetry(): void }) {
  const { params: _, getAddress, createApi, opensDevTools, ...viewProps } = props;
  /** Null when none can be had. */
  const [address, setAddress] = useState<string | null>();
  // A missing address becomes null, because undefined already means that the answer is still
  // awaited.
  const ask = useEffectEvent(async () => setAddress((await getAddress()) ?? null));
  useEffect(() => void ask(), []);

  if (!address) {
    return (
      <div className={styles.vacant}>
        <PageStatus status={address === null ? 'failed' : 'loading'} onRetry={props.onRetry} />
      </div>
    );
  }

  const prepare = (page: EmbeddedPage) => {
    // The API is offered to the origin of the address only, whatever its path and query.
    new GuestApiHandler().exposeApi(page.id, createApi(page), [new URL(address).origin]);
    page.on('window-requested', openWebAddress);
    const isForDeveloper = opensDevTools && Utils.isDevMode() && !isTestRun();
    if (isForDeveloper) page.on('loaded', () => page.openDevTools());
  };
  return (
    <BrowserView
      {...viewProps}
      src={address}
      className={styles.view}
      enableGuestApi
      onReady={prepare}
    />
  );
}
