/** Where a page of an app shows. */
export enum EAppPageSlot {
  TopNav = 'top_nav',
  Chat = 'chat',
  Background = 'background',
  PopOut = 'pop_out',
}

export enum ESourceSizeType {
  /** In pixels. */
  Absolute = 'absolute',
  /** In shares of the canvas. */
  Relative = 'relative',
}

/** A page that an app offers as a source. */
export interface AppSource {
  id: string;
  name: string;
  type: string;
  about: { description: string; bullets?: string[]; bannerImage?: string };
  file: string;
  initialSize?: { type: `${ESourceSizeType}`; width: number; height: number };
  redirectPropertiesToTopNavSlot?: boolean;
}

export interface AppPage {
  slot: EAppPageSlot;
  file: string;
  /** It runs from the app's load on, shown or not. */
  persistent?: boolean;
  popOutSize?: { width?: number; height?: number; minWidth?: number; minHeight?: number };
  allowPopout?: boolean;
}

export interface AppManifest {
  name: string;
  version: string;
  permissions: string[];
  sources: AppSource[];
  pages: AppPage[];
  /** Where the files lie in the folder of an unpacked app. */
  buildPath?: string;
  /** A path inside the app. */
  icon?: string;
  authorizationUrls?: string[];
  mediaDomains?: string[];
}

export interface LoadedApp {
  id: string;
  manifest: AppManifest;
  /** From a folder of its developer. */
  unpacked: boolean;
  beta: boolean;
  /** Where the files of an app from the store are. */
  appUrl?: string;
  appToken: string;
  appPath?: string;
  devPort?: number;
  /** Those that have a window of their own now. */
  poppedOutSlots: EAppPageSlot[];
  icon?: string;
  /** Its developer has ended the support. */
  delisted?: boolean;
  enabled: boolean;
  highlyPrivileged: boolean;
}

/** Where a container is shown, in pixels of its window's page. */
export interface PageTransform {
  pos: { x: number; y: number };
  size: { x: number; y: number };
  mounted: boolean;
  /** Our shell knows a window by the studio's id for it, so the two agree. */
  shellWindowId: string | null;
  tarvoWindowId: string | null;
}

export const findPage = (app: LoadedApp | undefined, slot: EAppPageSlot) =>
  app?.manifest.pages.find(page => page.slot === slot);
