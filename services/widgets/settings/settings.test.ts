import type { SocketEvent, WebsocketService } from 'services/websocket';
import { eventually } from 'test/helpers/eventually';
import { expect, test, vi } from 'vitest';
import { startWidgets } from '../widgets.fixture';
import type {
  AlertBoxService,
  AlertGroupSettings,
  BitGoalService,
  ChatHighlightService,
  MediaShareService,
  PollService,
  SpinWheelService,
} from '.';

const api = '/api/v5/tarvo/widget';

/** The test decides which echoes come. */
async function startPoll() {
  const studio = await startWidgets();
  const poll = studio.getService<PollService>('PollService');
  const { socketEvent } = studio.getService<WebsocketService>('WebsocketService');
  vi.spyOn(studio.online.events, 'send').mockReturnValue();
  const shown: unknown[] = [];
  poll.dataUpdated.subscribe(({ settings }) => shown.push(settings.fade_time));
  const hear = (event: SocketEvent) => socketEvent.next(event);
  const echo = (fade_time: number) => hear({ type: 'pollSettingsUpdate', message: { fade_time } });
  return { ...studio, poll, shown, hear, echo };
}

test('a load that fails can be tried again, and fills in the default code', async () => {
  const { poll, online, hear } = await startPoll();
  for (const fault of [500, 'html', { status: 200, body: { settings: null } }] as const) {
    online.fail(`GET ${api}/polls`, fault, 1);
    await expect(poll.fetchData()).rejects.toBeDefined();
    expect(poll.state).toMatchObject({ loadingState: 'fail', data: null });
  }
  online.widgets.change('polls', { custom_css: 'mine' });
  expect((await poll.fetchData()).settings).toMatchObject({
    custom_css: 'mine',
    custom_html: '<div id="widget"></div>',
  });

  const before = online.requestsTo(/widget/).length;
  await poll.fetchData();
  hear({ type: 'alertProfileChanged' });
  await poll.fetchData();
  expect(online.requestsTo(/widget/).slice(before)).toMatchObject([{ call: `GET ${api}/polls` }]);
});

test('the echo of the last save counts, also when a later one fails; so does a change from elsewhere', async () => {
  const { poll, online, shown, hear, echo } = await startPoll();
  await poll.fetchData();
  await Promise.all([poll.saveSettings({ fade_time: 1 }), poll.saveSettings({ fade_time: 2 })]);
  echo(1);
  hear({ type: 'pollSettingsUpdate', message: 'nonsense' });
  hear({ type: 'tipJarSettingsUpdate', message: { fade_time: 9 } });
  echo(2);
  echo(3);
  expect(shown).toEqual([10, 2, 3]);

  await poll.saveSettings({ fade_time: 4 });
  online.fail(`POST ${api}/polls`, 'html', 1);
  await expect(poll.saveSettings({ fade_time: 6 })).rejects.toThrow('A web page');
  online.fail(`POST ${api}/polls`, { status: 422, message: 'Too long' });
  const refused = poll.saveSettings({ fade_time: 5 });
  echo(4);
  await expect(refused).rejects.toMatchObject({ message: 'Too long' });
  expect([shown.slice(3), poll.state.pendingRequests]).toEqual([[4], 0]);
});

test('without an echo the settings are fetched again, and who asks meanwhile gets the new ones', async () => {
  const { poll, online, shown } = await startPoll();
  await poll.fetchData();
  await poll.saveSettings({ fade_time: 1 });
  const answer = online.hold(`GET ${api}/polls`);
  await answer.arrived;
  const fetched = poll.fetchData();
  answer.release();
  expect((await fetched).settings.fade_time).toBe(1);
  expect(shown).toEqual([10, 1]);
  expect(poll.state.pendingRequests).toBe(0);
}, 40_000);

test('an answer that comes after a logout is dropped, and the next login hears each event once', async () => {
  const { poll, online, user, logIn, shown, echo } = await startPoll();
  const { release } = online.hold(`GET ${api}/polls`);
  const late = poll.fetchData().catch(() => 'dropped');
  await user.logOut();
  release();
  expect([await late, poll.state.loadingState]).toEqual(['dropped', 'none']);
  await logIn();
  await poll.fetchData();
  echo(1);
  expect(shown).toEqual([10, 1]);
});

test('a new variation leaves every other stored setting of the alert box as it was', async () => {
  const { online, getService } = await startWidgets();
  const service = getService<AlertBoxService>('AlertBoxService');
  online.widgets.change('alertbox', {
    moderation_delay: -1,
    bits_text_delay: 3000,
    of_tomorrow: [1],
  });
  const before = online.widgets.settingsOf('alertbox');
  const settings = structuredClone((await service.fetchData()).settings);
  const variation = service.newVariation('bits');
  (settings.bits as AlertGroupSettings).variations.push(variation);
  await service.toggleCustomCode(true, settings, variation);

  const kept = Object.entries(before).filter(([key]) => !/^bit_variations$|_image_href$/.test(key));
  expect(online.widgets.settingsOf('alertbox')).toMatchObject({
    ...Object.fromEntries(kept),
    bit_variations: [
      { id: variation.id, settings: { duration: 8000, customHtmlEnabled: true, type: 'bit' } },
    ],
  });
  await eventually(() =>
    expect(service.state.data?.settings.bits).toMatchObject({
      variations: [
        { settings: { textDelay: 3, customHtmlEnabled: false } },
        { settings: { duration: 8 } },
      ],
    }),
  );
});

test('a goal begins and ends, here or elsewhere', async () => {
  const { online, getService } = await startWidgets();
  const service = getService<BitGoalService>('BitGoalService');
  expect((await service.fetchData()).goal).toBeNull();
  await service.saveGoal({
    title: 'Drums',
    goal_amount: 50,
    manual_goal_amount: 5,
    ends_at: '2031-01-01',
  });
  expect(service.state.data?.goal).toMatchObject({ title: 'Drums', current_amount: 5 });
  await service.request({ url: service.getApiSettings().goalUrl!, method: 'DELETE' });
  await eventually(() => expect(service.state.data?.goal).toBeNull());
  expect(online.widgets.goalOf('bitgoal')).toBeNull();
});

test('a pin lasts for the saved time, or until it is cleared', async () => {
  const { online, getService } = await startWidgets();
  const service = getService<ChatHighlightService>('ChatHighlightService');
  const told: boolean[] = [];
  service.hasPinnedMessage.subscribe(isPinned => told.push(isPinned));
  await service.pinMessage({ messageToPin: { tags: {} } });
  await eventually(() => expect(online.widgets.pin?.highlightDuration).toBe(10_000));
  await service.saveSettings({ highlight_duration: -3 });
  await eventually(() => expect(service.state.data?.settings.highlight_duration).toBe(0));
  await service.pinMessage({ messageToPin: { tags: {} } });
  await eventually(() => expect(told).toEqual([true]));
  service.unpinMessage();
  await eventually(() => expect(told).toEqual([true, false]));
  await service.getCurrentPin();
  expect(told).toHaveLength(2);
});

test('media share and the wheel reshape their settings both ways', async () => {
  const { online, getService } = await startWidgets();
  const media = getService<MediaShareService>('MediaShareService');
  online.widgets.change('media', { advanced_settings: { buffer_time: 2500, security: 1 } });
  await media.saveSettings((await media.fetchData()).settings);
  expect(online.widgets.settingsOf('media').advanced_settings).toEqual({
    buffer_time: 3000,
    security: 1,
  });
  await media.unbanMedia('video-1');
  expect(media.state.data?.banned_media).toEqual([]);

  const wheel = getService<SpinWheelService>('SpinWheelService');
  const { categories } = (await wheel.fetchData()).settings;
  expect(categories).toMatchObject([
    { prize: 'Song', key: expect.any(String) },
    { prize: 'Dance' },
  ]);
  online.widgets.change('wheel', { categories: '[{' });
  await eventually(() =>
    expect(console.warn).toHaveBeenCalledWith(expect.stringContaining("can't read")),
  );
  expect(wheel.state.data?.settings.categories).toEqual(categories);
  await wheel.spinWheel();
});
