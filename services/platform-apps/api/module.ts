import type { BehaviorSubject, Observable } from 'rxjs';
import type { LoadedApp, PageTransform } from '../records';
import type { Pace } from './app-limits';

/** What a manifest can ask for. */
export enum EApiPermissions {
  ScenesSources = 'tarvo.scenes-sources',
  ObsSettings = 'tarvo.obs-settings',
  Streaming = 'tarvo.streaming',
  Authorization = 'tarvo.authorization',
  SceneCollections = 'tarvo.scene-collections',
  SceneTransitions = 'tarvo.scene-transitions',
  ExternalLinks = 'tarvo.external-links',
  Notifications = 'tarvo.notifications',
  Hotkeys = 'tarvo.hotkeys',
}

/** Who calls: the first argument of every API method. The others are whatever the page has sent. */
export interface ApiCallContext {
  app: LoadedApp;
  /** The id of the embedded page. */
  webContentsId: string;
  pageTransform: BehaviorSubject<PageTransform>;
  /** The page is loaded again or destroyed: nobody hears its callbacks any more. */
  documentEnded: Observable<void>;
}

export class NotImplementedError extends Error {
  constructor() {
    super(
      'This function is not yet implemented.  It you are interested in using it, please reach out to the Quillmarch dev team.  Thanks!',
    );
  }
}

/** A part of what apps can call. One object serves all apps. */
export abstract class Module {
  static apiMethods: string[] = [];
  static apiEvents: string[] = [];
  static paces: Record<string, Pace | undefined> = {};

  abstract readonly moduleName: string;
  /** An app needs all of them. */
  abstract readonly permissions: EApiPermissions[];
  /** That alone decides then. */
  readonly requiresHighlyPrivileged: boolean = false;

  validatePatch(requiredKeys: string[], patch: unknown) {
    const key = requiredKeys.find(key => !(patch as Record<string, unknown> | undefined)?.[key]);
    if (key) throw new Error(`Missing required key in patch: ${key}`);
  }
}

const addTo = (list: 'apiMethods' | 'apiEvents') => (prototype: Module, name: string) => {
  const owner = prototype.constructor as typeof Module;
  owner[list] = [...owner[list], name];
};

export const apiMethod = (pace?: Pace) => (prototype: Module, name: string) => {
  const owner = prototype.constructor as typeof Module;
  owner.paces = { ...owner.paces, [name]: pace };
  addTo('apiMethods')(prototype, name);
};

/** For a member that is an observable of plain values. */
export const apiEvent = () => addTo('apiEvents');
