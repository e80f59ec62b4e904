import { startPlatforms } from 'services/platforms/platforms.fixture';
import { expect, test, vi } from 'vitest';

const hour = 3_600_000;
const tomorrow = Math.round(Date.now() / hour + 24) * hour;
const broadcasts = '/youtube/v3/liveBroadcasts';

/** With one broadcast on YouTube for each title. */
async function openCalendar(...titles: string[]) {
  const { online, getPlatformService } = await startPlatforms('youtube', 'facebook', 'twitch');
  const scheduledStartTime = new Date(tomorrow).toISOString();
  const ids = titles.map(
    title =>
      online.youtube.addBroadcast({
        snippet: { title, scheduledStartTime },
        contentDetails: { enableAutoStart: true, enableAutoStop: true },
      }).id!,
  );
  const { StreamSchedulerController } = await import('./scheduler-controller');
  const messages: string[] = [];
  const scheduler = new StreamSchedulerController(text => messages.push(text));
  await scheduler.loadEvents();
  const listed = () => scheduler.store.events.map(({ title, date }) => [title, date]);
  const { store } = scheduler;
  return { online, getPlatformService, scheduler, store, messages, ids, listed };
}

test('an event on Facebook is scheduled once, moved, found again and deleted', async () => {
  const { online, scheduler, store, messages, listed } = await openCalendar();
  scheduler.showNewEventModal('youtube', tomorrow - 72 * hour);
  expect([store.isModalVisible, messages]).toEqual([
    false,
    ['You can not schedule to a past date'],
  ]);

  scheduler.showNewEventModal('youtube', tomorrow);
  scheduler.showNewEventModal('facebook');
  scheduler.updatePlatform('facebook', { title: 'Chess', description: 'Openings' });
  await Promise.all([scheduler.submit(), scheduler.submit()]);
  expect([...online.facebook.liveVideos.values()]).toMatchObject([{ destination: '3101' }]);
  expect([listed(), store.isModalVisible]).toEqual([[['Chess', tomorrow]], false]);
  scheduler.updatePlatform('facebook', { title: 'Typed into the dialog that has gone' });
  expect(scheduler.fbSettings.title).toBe('');

  await scheduler.showEditEventModal(store.events[0].id);
  scheduler.setTime(tomorrow + hour);
  await scheduler.submit();
  await scheduler.loadEvents();
  expect(listed()).toEqual([['Chess', tomorrow + hour]]);

  await scheduler.showEditEventModal(store.events[0].id);
  await scheduler.remove();
  expect([listed(), online.facebook.liveVideos.size]).toEqual([[], 0]);
});

test('a change keeps what the dialog does not show; a refused one keeps the dialog', async () => {
  const { online, scheduler, store, messages, ids, listed } = await openCalendar('Old');
  await scheduler.showEditEventModal(ids[0]);
  scheduler.updatePlatform('youtube', { title: 'New' });
  online.fail(`PUT ${broadcasts}`, 400, 1);
  await scheduler.submit();
  expect(messages).toEqual(['Can not schedule the stream for the given date/time']);
  expect(store.getState()).toMatchObject({ isModalVisible: true, isLoading: false });

  await scheduler.submit();
  expect(listed()).toEqual([['New', tomorrow]]);
  expect(online.requestsTo(`PUT ${broadcasts}`).at(-1)!.fields('json')).toMatchObject({
    contentDetails: { enableAutoStart: true, enableAutoStop: true },
  });
});

test('whoever is late still goes live with the event', async () => {
  const { scheduler, store, messages, listed } = await openCalendar('Late');
  vi.setSystemTime(tomorrow + hour / 60);
  await scheduler.showEditEventModal(store.events[0].id);
  await scheduler.submit();
  expect([messages, store.isModalVisible, listed()[0][0]]).toEqual([[], false, 'Late']);
});

test('an event that could not be deleted comes back, with a message', async () => {
  const { online, scheduler, messages, ids, listed } = await openCalendar('Kept');
  await scheduler.showEditEventModal(ids[0]);
  online.fail(`DELETE ${broadcasts}`, 500);
  const removal = scheduler.remove();
  expect(listed()).toEqual([]);
  await removal;
  expect(listed()).toEqual([['Kept', tomorrow]]);
  expect(messages).toEqual(['The event "Kept" could not be deleted']);
});

test('late answers neither replace nor close the dialog that was opened since', async () => {
  const { online, scheduler, store, ids, listed } = await openCalendar('Clicked first');
  const opening = scheduler.showEditEventModal(ids[0]);
  scheduler.showNewEventModal('youtube', tomorrow);
  await opening;
  expect(scheduler.isUpdateMode).toBe(false);

  scheduler.updatePlatform('youtube', { title: 'Slow' });
  const creation = online.hold(`POST ${broadcasts}`);
  const saving = scheduler.submit();
  await creation.arrived;
  scheduler.closeModal();
  scheduler.showNewEventModal('youtube', tomorrow + hour);
  creation.release();
  await saving;
  expect([listed().at(-1), store.isModalVisible]).toEqual([['Slow', tomorrow], true]);
});

test('the events of one platform show when those of the other fail', async () => {
  const { online, scheduler, messages, listed } = await openCalendar('On YouTube');
  online.fail('GET /v22.0/me/permissions', 500);
  await scheduler.loadEvents();
  expect([listed().length, messages]).toEqual([1, ['Failed to load Facebook events']]);
});

test('where Facebook lists no pages the dialog offers the timeline, and streams keep their page', async () => {
  const { online, getPlatformService, scheduler } = await openCalendar();
  online.facebook.pages = [];
  await scheduler.loadEvents();
  const page = { destinationType: 'page', pageId: '3101' };
  expect(getPlatformService('facebook').state.settings).toMatchObject(page);
  expect(scheduler.fbSettings).toMatchObject({ destinationType: 'me', pageId: '' });
});
