import { Button } from 'antd';
import cx from 'classnames';
import { type CSSProperties, useEffect, useEffectEvent, useRef, useState } from 'react';
import { $t, I18nService } from 'services/i18n';
import { EmbeddedPage, type EmbeddedPageOptions, isAbortedLoad } from 'shell/client/embedded-page';
import { getStartRecord } from 'shell/client/ipc';
import { nowhere } from 'util/rect';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { Services } from 'views/services';
import styles from './BrowserView.module.css';
import { followBounds } from './follow-bounds';
import { Spinner } from './Spinner';

interface BrowserViewProps {
  /** Loaded at first and after each change of the theme. A new one alone loads nothing. */
  src: string;
  options?: EmbeddedPageOptions;
  /** `onReady` can then give the page an API, with `exposeApi` of `GuestApiHandler`. */
  enableGuestApi?: boolean;
  /** Tells the page the studio's language. */
  setLocale?: boolean;
  hidden?: boolean;
  /** Gets each page before it loads: the first, and that of each new try after a failure. */
  onReady?(page: EmbeddedPage): void;
  emitUrlChange?(url: string): void;
  /** In place of a new try with the same address. */
  onRetry?(): void;
  style?: CSSProperties;
  className?: string;
}

type Status = 'loading' | 'loaded' | 'failed';

/** A server may never answer, and a page never get its last picture. */
const patienceMilliseconds = 30_000;
/** A page of the web in this place of the window. */
export default function BrowserView(props: BrowserViewProps) {
  const [attempt, setAttempt] = useState(0);
  return <Attempt key={attempt} onRetry={() => setAttempt(attempt + 1)} {...props} />;
}

/** What stands in the place of a page that isn't there, or isn't yet. */
export function PageStatus({ status, onRetry }: { status: Status; onRetry?(): void }) {
  if (status === 'loading') return <Spinner visible pageLoader />;
  if (status === 'loaded') return null;
  return <PageFailure onRetry={onRetry} />;
}

export const PageFailure = ({ onRetry }: { onRetry?(): void }) => (
  <div role="alert" className={styles.failure}>
    {$t('This page could not be loaded.')}
    <Button onClick={onRetry}>{$t('Try Again')}</Button>
  </div>
);

function Attempt({ onRetry, ...props }: BrowserViewProps) {
  const { page, status } = useEmbeddedPage(props);
  const placeholder = useRef<HTMLDivElement>(null);
  const isShown = status === 'loaded' && !props.hidden;

  useEffect(() => {
    if (!page || !isShown) return;
    const stopFollowing = followBounds(placeholder.current!, bounds => page.setBounds(bounds));
    return () => {
      stopFollowing();
      page.setBounds(nowhere);
    };
  }, [page, isShown]);

  return (
    <div ref={placeholder} className={cx(styles.placeholder, props.className)} style={props.style}>
      <PageStatus status={status} onRetry={onRetry} />
    </div>
  );
}

function useEmbeddedPage(props: BrowserViewProps) {
  const { theme } = useRealmObject(Services.CustomizationService.state);
  const [page, setPage] = useState<EmbeddedPage | null>(null);
  const [status, setStatus] = useState<Status>('loading');

  const fail = (reason: unknown) => {
    console.warn(`An embedded page failed: ${reason}`);
    setStatus('failed');
  };
  const onNavigated = useEffectEvent((url: string) => props.emitUrlChange?.(url));
  const open = useEffectEvent(() => {
    const page = new EmbeddedPage({ enableGuestApi: props.enableGuestApi, ...props.options });
    props.onReady?.(page);
    if (props.setLocale) I18nService.setBrowserViewLocale(page);
    page.on('loaded', () => setStatus('loaded'));
    page.on('failed', fail);
    page.on('destroyed', () => setStatus('failed'));
    page.on('navigated', onNavigated);
    page.on('navigated-in-page', onNavigated);
    page.attach(getStartRecord().windowId);
    return page;
  });
  const load = useEffectEvent((page: EmbeddedPage) => {
    page.load(props.src).catch(error => isAbortedLoad(error) || fail(error));
  });

  useEffect(() => {
    const page = open();
    setPage(page);
    const shutdown = Services.AppService.shutdownStarted.subscribe(() => page.destroy());
    return () => {
      shutdown.unsubscribe();
      page.destroy();
    };
  }, []);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a page takes its colours when it loads
  useEffect(() => {
    if (page) load(page);
  }, [page, theme]);

  useEffect(() => {
    if (status !== 'loading') return;
    const stopWaiting = () => setStatus(page?.address ? 'loaded' : 'failed');
    const timer = setTimeout(stopWaiting, patienceMilliseconds);
    return () => clearTimeout(timer);
  }, [page, status]);

  return { page, status };
}
