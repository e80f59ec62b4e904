import type { KeyStroke } from 'util/browser-keys';
import type { Bounds, ShellWindow } from '../types';
import type { GuestBridge } from './guest-bridge';
import type { ScriptRules } from './script-filter';

export interface EmbeddedPageOptions {
  /**
   * Pages of one partition share cookies and storage. One whose name begins with "persist:" lasts
   * over runs, as the default one does; any other lives in memory.
   */
  partition?: string;
  /** It can be given an API with `exposeApi` of `GuestApiHandler`, and has no `eval` and no `alert`. */
  enableGuestApi?: boolean;
  /** It gets no script from anywhere else. */
  scriptRules?: ScriptRules;
  /** Without its colon. Addresses of this kind are told as "scheme-requested", and never loaded. */
  watchedScheme?: string;
  /** How the addresses begin whose answers are told as "request-answered". */
  watchedRequests?: string;
  /** Its media and the sounds that it makes are silent. */
  isMuted?: boolean;
  /** As #RRGGBB, where its documents have none. */
  backgroundColor?: string;
}

/** What can be done with the data of a partition. */
export type PartitionOrder = 'flush' | 'clear-cookies' | 'clear-everything' | 'end';

/** What an embedded page tells its owner, with the listener's arguments. */
export interface EmbeddedPageEvents {
  'document-ready': [];
  loaded: [];
  /** It shows no document of the web any more: one could not be loaded, or the page has crashed. */
  failed: [reason: string];
  navigated: [address: string];
  'navigated-in-page': [address: string];
  /** It has tried to go where `refuseNavigations` doesn't let it. */
  'navigation-refused': [address: string];
  /** By `scriptRules`. */
  'script-cancelled': [address: string];
  /** It was led to an address of the `watchedScheme`. The same one can be told twice. */
  'scheme-requested': [address: string];
  /** One of the `watchedRequests`, with any status. */
  'request-answered': [address: string];
  /** The user has led the page to ask for a window. It gets none. The address can be of any kind. */
  'window-requested': [address: string];
  /** A key that the browser would have acted on, such as Ctrl+Shift+I. Typing is never told. */
  'browser-key': [stroke: KeyStroke];
  /** By its owner, by itself or by the user. */
  destroyed: [];
}

export type EmitEvent = <Name extends keyof EmbeddedPageEvents>(
  name: Name,
  ...args: EmbeddedPageEvents[Name]
) => void;

/** What can be done with an embedded page, wherever it is shown. */
export interface EmbeddedPageOrders {
  /** Settled when the document begins to arrive. Fails with the browser's code, as "ERR_ABORTED". */
  load(address: string): Promise<void>;
  /** Runs with the rights of a click. Gives the value of the script's last expression. */
  runScript(script: string): Promise<unknown>;
  /** In pixels of the host's page. Without width or height it is hidden. */
  setBounds(bounds: Bounds): void;
  /** For one without a host: shows it as a window of its own, which the user can close. */
  showAlone(size: { width: number; height: number }): void;
  setZoomFactor(factor: number): void;
  /** The page can't lead itself to these hosts any more; without a list, nowhere. */
  refuseNavigations(hosts?: string[] | null): void;
  openDevTools(): void;
  destroy(): void;
}

/** A page of the web that is kept over a place in one of our windows. */
export interface ShellEmbeddedPage extends EmbeddedPageOrders {
  /** For the game overlay; missing without a display. */
  readonly nativeHandle: number | undefined;
  /** With `enableGuestApi`. */
  readonly guestBridge?: GuestBridge;
  /** Of several hosts, the one that was named last shows it. */
  attach(host: ShellWindow): void;
  detach(host: ShellWindow): void;
  /** Keeps a hidden window of ours over a part of the page, until that window closes. */
  placeOverlay(window: ShellWindow, bounds: Bounds): void;
}
