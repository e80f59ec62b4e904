import type { WidgetType } from 'services/widgets/widgets-data';
import { type OnlineServices, startOnlineServices } from 'test/stand-ins/online-services';
import { Dialog } from './dialog';
import { type PrivateDisplay, startDisplay } from './display';
import { dismissTips } from './editor';
import { logInWithTwitch } from './login';
import { Preview } from './preview';
import { RunningStudio, waitFor } from './studio';

/** A studio that is logged in with Twitch at the stand-in, and hears its events. */
export class WidgetStudio {
  private constructor(
    private readonly display: PrivateDisplay,
    readonly online: OnlineServices,
    readonly studio: RunningStudio,
    readonly dialog: Dialog,
  ) {}

  static async start() {
    const [display, online] = await Promise.all([startDisplay(), startOnlineServices()]);
    const environment = { ...display.environment, ...online.environment };
    const studio = new RunningStudio({ environment });
    await Preview.find(studio);
    await dismissTips(studio);
    await logInWithTwitch(studio);
    await waitFor('the event socket', async () => online.events.connections > 0);
    const app = new WidgetStudio(display, online, studio, await Dialog.find(studio));
    // A new account's scene has its first sources, an alert box last.
    await waitFor('the first sources', async () =>
      Boolean(Object.keys(await app.read<object>('WidgetsService', 'state.widgetSources')).length),
    );
    const first = await app.read<string>('ScenesService', 'views.activeSceneId');
    await app.read('ScenesService', `createScene('Empty', { makeActive: true }).id`);
    await app.call('ScenesService', 'removeScene', first);
    return app;
  }

  /** Gives the log. */
  async stop() {
    const { log } = this.studio;
    await this.studio.closeAndRemoveData();
    await Promise.all([this.display.stop(), this.online.stop()]);
    return log;
  }

  read<T>(service: string, member: string) {
    return this.studio.evaluate<T>('main', `sm.getResource('${service}').${member}`);
  }

  call(service: string, method: string, ...args: unknown[]) {
    return this.read(service, `actions.return.${method}(...${JSON.stringify(args)})`);
  }

  showSettings(sourceId: string) {
    return this.call('SourcesService', 'showSourceProperties', sourceId);
  }

  /** Shows the settings of a new widget. It lies in no scene, so only its preview costs a page. */
  async open(widgetType: WidgetType) {
    const options = { propertiesManager: 'widget', propertiesManagerSettings: { widgetType } };
    const args = JSON.stringify(['Widget', 'browser_source', {}, options]);
    const sourceId = await this.read<string>('SourcesService', `createSource(...${args}).sourceId`);
    await this.showSettings(sourceId);
    return sourceId;
  }

  remove(sourceId: string) {
    return this.call('SourcesService', 'removeSource', sourceId);
  }

  async readPreviews() {
    return Object.keys(await this.read<object>('SourcesService', 'state.temporarySources'));
  }
}
