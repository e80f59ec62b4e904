import { WidgetType } from 'services/widgets/widgets-data';
import { startDisplay } from 'test/helpers/display';
import { Preview } from 'test/helpers/preview';
import { RunningStudio, waitFor } from 'test/helpers/studio';
import { startOnlineServices } from 'test/stand-ins/online-services';
import { sleep } from 'util/time';
import { allCores, describeCores, measureCores } from './engine/processors';
import { median } from './studio/median';
import { watchRedEdge } from './studio/red-edge';

const alerts = 40;

/** A red and a white one by turns. Each stays until the next comes, so that none can be missed. */
const kinds = ['donation', 'follow'];
const duration = 300_000;

/** By their paths at the stand-in. The alert box comes last, and so lies on top. */
const widgets = {
  chatbox: WidgetType.ChatBox,
  eventlist: WidgetType.EventList,
  donationgoal: WidgetType.DonationGoal,
  ticker: WidgetType.DonationTicker,
  polls: WidgetType.Poll,
  alertbox: WidgetType.AlertBox,
};

const prepare = `(async () => {
  await sm.getResource('UserService').startAuth('twitch', 'external');
  sm.getResource('VideoSettingsService').setSettings({ fpsNum: 30, fpsDen: 1 });
  const scenes = sm.getResource('ScenesService');
  const others = [...scenes.state.displayOrder];
  scenes.createScene('Widgets', { makeActive: true });
  for (const id of others) scenes.removeScene(id);
  for (const type of ${JSON.stringify(Object.values(widgets))}) sm.getResource('WidgetsService').createWidget(type);
})()`;

/** From an event at the online service until the screen gets the first picture with its alert. */
async function run() {
  const [display, online] = await Promise.all([startDisplay(), startOnlineServices()]);
  const studio = new RunningStudio({
    environment: { ...display.environment, ...online.environment },
  });
  try {
    online.widgets.change('alertbox', {
      donation_font_color: '#ff0000',
      donation_alert_duration: duration,
      follow_alert_duration: duration,
    });
    await Preview.find(studio);
    await studio.evaluate('main', prepare);
    await waitFor('the pages', () =>
      Object.keys(widgets).every(path => online.widgets.pagesOf(path) === 1),
    );
    const timeChange = await watchRedEdge(await Preview.find(studio));
    await sleep(5000);
    const engine = studio.processes.find(({ command }) => command.includes('dist/engine'))!;
    const still = await measureCores(engine.pid, 5);

    const times: number[] = [];
    for (let count = 0; count < alerts; count++) {
      let fired = 0;
      const shown = await timeChange(() => {
        fired = performance.timeOrigin + performance.now();
        online.widgets.fire(kinds[count % 2]);
      });
      times.push(shown - fired);
      await sleep(600 + Math.random() * 33);
    }
    const [fastest, slowest] = [Math.min(...times), Math.max(...times)].map(Math.round);
    return {
      figure: median(times),
      notes: [
        `the fastest of ${alerts}: ${fastest} ms, the slowest: ${slowest} ms`,
        `six still widgets: ${allCores(still).toFixed(2)} cores (goal 0.25): ${describeCores(still)}`,
      ],
    };
  } finally {
    await studio.closeAndRemoveData();
    await Promise.all([display.stop(), online.stop()]);
  }
}

export default { name: 'alert', goal: 80, unit: 'ms', run };
