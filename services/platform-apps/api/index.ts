import { NEVER, type Observable } from 'rxjs';
import type { GuestApi } from 'shell/client/guest-api-handler';
import type { LoadedApp } from '../records';
import { AppLimits } from './app-limits';
import { type ApiCallContext, EApiPermissions, Module } from './module';
import { AppModule } from './modules/app';
import { AuthorizationModule } from './modules/authorization';
import { DisplayModule } from './modules/display';
import { NotificationsModule } from './modules/notifications';
import { SceneTransitionsModule } from './modules/scene-transitions';
import { ScenesModule } from './modules/scenes';
import { SourcesModule } from './modules/sources';
import { StreamingRecordingModule } from './modules/streaming-recording';
import { TwitchModule } from './modules/twitch';

/** It has its name and its permission in the API, and no member. */
class EmptyModule extends Module {
  readonly permissions: EApiPermissions[];

  constructor(
    readonly moduleName: string,
    ...permissions: EApiPermissions[]
  ) {
    super();
    this.permissions = permissions;
  }
}

const isAuthorized = (app: LoadedApp, module: Module) =>
  module.requiresHighlyPrivileged
    ? app.highlyPrivileged
    : module.permissions.every(permission => app.manifest.permissions.includes(permission));

/** Every app sees all members. Those that it may not use only refuse. */
function offer(module: Module, context: ApiCallContext, limits: AppLimits): GuestApi {
  const { apiMethods, apiEvents, paces } = module.constructor as typeof Module;
  if (!isAuthorized(context.app, module)) {
    const refuse = async () => {
      throw new Error(
        `This app does not have permission to access this API. Required permissions: ${module.permissions.join(',')}`,
      );
    };
    return Object.fromEntries([...apiMethods, ...apiEvents].map(name => [name, refuse]));
  }
  const member = (name: string) => Reflect.get(module, name);
  return Object.fromEntries([
    ...apiMethods.map(name => [
      name,
      async (...args: unknown[]) =>
        limits.run(`${module.moduleName}.${name}`, paces[name], () =>
          member(name).call(module, context, ...args),
        ),
    ]),
    ...apiEvents.map(name => [name, member(name)]),
  ]);
}

/** All that the pages of apps can call in the studio. */
export class PlatformAppsApi {
  readonly modules = new Map<string, Module>();

  /** By the app's id. */
  private readonly limits = new Map<string, AppLimits>();

  constructor() {
    const modules = [
      new SourcesModule(),
      new ScenesModule(),
      new EmptyModule('ObsSettings', EApiPermissions.ObsSettings),
      new StreamingRecordingModule(),
      new AuthorizationModule(),
      new EmptyModule('Theme'),
      new EmptyModule('SceneCollections', EApiPermissions.SceneCollections),
      new EmptyModule('External', EApiPermissions.ExternalLinks),
      new AppModule(),
      new NotificationsModule(),
      new EmptyModule('Hotkeys', EApiPermissions.Hotkeys),
      new EmptyModule('ObsPlugins', EApiPermissions.ObsSettings),
      new DisplayModule(),
      new SceneTransitionsModule(),
      new EmptyModule('Replay', EApiPermissions.Streaming),
      new EmptyModule('Tallylines', EApiPermissions.ScenesSources),
      new TwitchModule(),
      new EmptyModule('NativeComponents'),
    ];
    for (const module of modules) this.registerModule(module);
  }

  registerModule(module: Module) {
    this.modules.set(module.moduleName, module);
  }

  /** For one page. */
  getApi(
    app: LoadedApp,
    webContentsId: string,
    pageTransform: ApiCallContext['pageTransform'],
    documentEnded: Observable<void> = NEVER,
  ): GuestApi {
    const context = { app, webContentsId, pageTransform, documentEnded };
    const limits = this.limits.get(app.id) ?? new AppLimits();
    this.limits.set(app.id, limits);
    return Object.fromEntries(
      [...this.modules].map(([name, module]) => [name, offer(module, context, limits)]),
    );
  }
}
