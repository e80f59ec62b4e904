import type { Protocol } from 'devtools-protocol';
import { isBrowserKey, type KeyStroke } from 'util/browser-keys';
import type { BrowserPage } from 'util/browser-pipe';

type PausedRequest = Protocol.Fetch.RequestPausedEvent;

/** Scripts of this world share the document with those of the page, which can't reach them. */
const worldName = 'shell';
const reportKey = 'reportBrowserKey';
const reportAlt = 'reportAlt';
const reportScheme = 'reportScheme';

const dropBrowserHabits = `{
  const isBrowserKey = ${isBrowserKey};
  addEventListener('keydown', event => {
    if (!event.isTrusted || !isBrowserKey(event)) return;
    event.preventDefault();
    const { ctrlKey, altKey, shiftKey, key, code } = event;
    ${reportKey}(JSON.stringify({ ctrlKey, altKey, shiftKey, key, code }));
  }, true);
  addEventListener('contextmenu', event => event.preventDefault(), true);
  addEventListener('mouseup', event => event.button > 2 && event.preventDefault(), true);
  addEventListener('wheel', event => event.ctrlKey && event.preventDefault(), { capture: true, passive: false });
  // For an address of another kind the browser would offer to start a program.
  navigation.addEventListener('navigate', event => {
    if (/^(https?|about|blob|data):/.test(event.destination.url)) return;
    event.preventDefault();
    ${reportScheme}(event.destination.url);
  });
}`;

/**
 * Alt+F4 is taken by the window manager, which would close the page alone and leave a hole in its
 * host. The page sees only the Alt, and objects to its end for as long as that is held.
 */
const stayOpen = `{
  let isAltHeld = false;
  const hold = isHeld => {
    if (isHeld !== isAltHeld) ${reportAlt}(isHeld ? 'held' : '');
    isAltHeld = isHeld;
  };
  addEventListener('keydown', event => event.isTrusted && hold(event.key === 'Alt'), true);
  for (const end of ['keyup', 'blur', 'pointerdown']) addEventListener(end, () => hold(false), true);
  navigation.addEventListener('navigate', () => hold(false));
  addEventListener('beforeunload', event => isAltHeld && event.preventDefault());
}`;

/** Even a question that is refused at once would bring its window to the front. */
const answerQuestions = `Object.assign(window, { alert() {}, confirm: () => false, prompt: () => null })`;

/** The protocol can't mute a page. A player that is in no document tells nobody that it plays. */
const staySilent = `{
  const mute = ({ target }) => { if (target instanceof HTMLMediaElement) target.muted = true; };
  for (const name of ['loadstart', 'play', 'volumechange']) addEventListener(name, mute, true);
  const { play } = HTMLMediaElement.prototype;
  HTMLMediaElement.prototype.play = function () {
    this.muted = true;
    return play.call(this);
  };
  const { connect } = AudioNode.prototype;
  AudioNode.prototype.connect = function (next, ...rest) {
    return next instanceof AudioDestinationNode ? next : connect.call(this, next, ...rest);
  };
}`;

export const isWebAddress = (address: string) => /^https?:\/\//i.test(address);

export interface GuardListener {
  /** Asked for each document that a frame is about to get from the web. */
  mayLoad(address: string, frameId: string): boolean;
  onWindowRequested(address: string): void;
  onBrowserKey(stroke: KeyStroke): void;
  onAltHeld(isHeld: boolean): void;
  /** Asked when a document objects to its end. */
  mayUnload(): boolean;
  /** Without it no script waits for an answer. */
  mayRun?(address: string, frameId: string): boolean;
  onFrameShown?(frameId: string, address: string, parentId: string): void;
  /** A link, a script or a server has led to an address that is none of the web, which is refused. */
  onOtherScheme?(address: string): void;
  /** Whatever the browser tells of the page or one of its frames. */
  onEvent?(name: string, bytes: number): void;
}

/** Takes from an outside page, and from each frame in it, what makes a browser a browser. */
export async function guard(page: BrowserPage, listener: GuardListener, isMuted = false) {
  // The page may be gone before it gets an answer.
  const ignore = () => {};

  const mayGoOn = ({ request: { url }, frameId, resourceType, ...response }: PausedRequest) => {
    if (resourceType !== 'Document') return listener.mayRun?.(url, frameId);
    if (response.responseErrorReason) return true;
    if (!response.responseHeaders) return isWebAddress(url) && listener.mayLoad(url, frameId);
    const next = findRedirect(url, response.responseStatusCode, response.responseHeaders);
    if (next === undefined || isWebAddress(next)) return true;
    listener.onOtherScheme?.(next);
    return false;
  };

  if (listener.onEvent) page.browser.onAnyEvent(listener.onEvent, page.sessionId);
  page.on('Fetch.requestPaused', paused => {
    const { requestId } = paused;
    // With any other reason the browser would replace the document that it shows by an error.
    if (mayGoOn(paused)) page.send('Fetch.continueRequest', { requestId }).catch(ignore);
    else page.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' }).catch(ignore);
  });
  page.on('Page.frameNavigated', ({ frame: { id, url, parentId } }) => {
    if (parentId) listener.onFrameShown?.(id, url, parentId);
  });
  page.on('Fetch.authRequired', ({ requestId }) => {
    const authChallengeResponse = { response: 'CancelAuth' } as const;
    page.send('Fetch.continueWithAuth', { requestId, authChallengeResponse }).catch(ignore);
  });
  page.on('Page.javascriptDialogOpening', ({ type }) => {
    const accept = type === 'beforeunload' && listener.mayUnload();
    page.send('Page.handleJavaScriptDialog', { accept }).catch(ignore);
  });
  page.on('Page.windowOpen', ({ url, userGesture }) => {
    // The browser refuses the others by itself.
    if (userGesture) listener.onWindowRequested(url);
  });
  page.on('Page.frameRequestedNavigation', ({ url, disposition }) => {
    if (disposition === 'newTab' || disposition === 'newWindow') listener.onWindowRequested(url);
  });
  page.on('Runtime.bindingCalled', ({ name, payload }) => {
    if (name === reportKey) listener.onBrowserKey(JSON.parse(payload));
    if (name === reportScheme) listener.onOtherScheme?.(payload);
    if (name !== reportAlt) return;
    listener.onAltHeld(payload !== '');
    // Only a document that the user has touched may object, and Alt counts as no touch.
    if (payload) page.evaluate('0', true).catch(ignore);
  });
  // A frame of another site has a process of its own.
  page.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
    const frame = page.browser.adopt(targetInfo.targetId, sessionId);
    guard(frame, listener, isMuted).catch(ignore);
    frame.send('Runtime.runIfWaitingForDebugger').catch(ignore);
  });

  await Promise.all([
    page.send('Page.enable'),
    page.send('Runtime.enable'),
    ...[reportKey, reportAlt, reportScheme].map(name =>
      page.send('Runtime.addBinding', { name, executionContextName: worldName }),
    ),
    page.send('Page.addScriptToEvaluateOnNewDocument', {
      worldName,
      source: dropBrowserHabits + stayOpen,
    }),
    page.send('Page.addScriptToEvaluateOnNewDocument', {
      source: (isMuted ? staySilent : '') + answerQuestions,
    }),
    page.send('Fetch.enable', {
      handleAuthRequests: true,
      patterns: [
        { resourceType: 'Document', requestStage: 'Request' },
        { resourceType: 'Document', requestStage: 'Response' },
        ...(listener.mayRun ? [{ resourceType: 'Script' } as const] : []),
      ],
    }),
    page.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'iframe' }],
    }),
  ]);
}

/** A server can lead on to an address of any kind, which is never requested. */
function findRedirect(address: string, status = 200, headers: { name: string; value: string }[]) {
  const next = headers.find(({ name }) => name.toLowerCase() === 'location')?.value;
  if (status < 300 || status >= 400 || next === undefined) return undefined;
  return URL.canParse(next, address) ? new URL(next, address).href : '';
}
