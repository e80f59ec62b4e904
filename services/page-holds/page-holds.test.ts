import type { CollectionToolsService } from 'services/collection-tools';
import type { HotkeyModel } from 'services/hotkeys';
import { type Collections, startCollections } from 'services/scene-collections/collections.fixture';
import { ERecordingState, type StreamingService } from 'services/streaming';
import type { WindowsService } from 'services/windows';
import { beforeEach, expect, test, vi } from 'vitest';
import type { PageHoldsService } from '.';

let studio: Collections;
let holds: PageHoldsService;

beforeEach(async () => {
  studio = await startCollections();
  holds = studio.getService<PageHoldsService>('PageHoldsService');
  holds.begin('page', 'child');
});

const bound = (actionName: string, key: string): HotkeyModel => ({
  actionName,
  bindings: [{ key, modifiers: { alt: false, ctrl: false, shift: false, meta: false } }],
});

/** Whether the hook in the main process lets that key through. */
const isHeard = (key: string) =>
  studio.sent.findLast(([channel, name]) => channel === 'key-hook-bind' && name === key)?.[2] ??
  false;

test.each([
  { way: 'is left', go: () => holds.end('page') },
  { way: 'crashes', go: () => studio.receive('page-ended', 'child') },
  {
    way: 'is closed with its window',
    go: () => studio.getService<WindowsService>('WindowsService').closeChildWindow(),
  },
])('hotkeys rest until their page $way, and then work as it has set them', async ({ go }) => {
  const { hotkeys } = studio;
  hotkeys.saveHotkey(bound('TOGGLE_START_RECORDING', 'F8'), studio.activeId());
  hotkeys.saveHotkey(bound('TOGGLE_STOP_RECORDING', 'F7'), studio.activeId());
  hotkeys.suspend('page');
  hotkeys.saveHotkey(bound('TOGGLE_START_RECORDING', 'F9'), studio.activeId());
  // As an undo in the main window does.
  hotkeys.bindHotkeys();
  studio.receive('page-ended', 'projector');
  expect(['F7', 'F8', 'F9'].map(isHeard)).toEqual([false, false, false]);

  await go();
  expect(['F7', 'F8', 'F9'].map(isHeard)).toEqual([true, false, true]);
  hotkeys.suspend('page');
  expect(isHeard('F9'), 'a page that has gone suspends nothing').toBe(true);
});

test('an edited hotkey stays with its collection, also when it comes late', async () => {
  const { hotkeys, collections } = studio;
  const first = studio.activeId();
  hotkeys.suspend('page');
  hotkeys.saveHotkey(bound('TOGGLE_START_RECORDING', 'F9'), first);
  await collections.create();
  hotkeys.saveHotkey(bound('TOGGLE_STOP_RECORDING', 'F8'), first);
  // A new collection has the general keys of the one before.
  expect(hotkeys.state.hotkeys).toMatchObject([bound('TOGGLE_START_RECORDING', 'F9')]);

  await collections.load(first);
  expect(hotkeys.state.hotkeys).toMatchObject([bound('TOGGLE_START_RECORDING', 'F9')]);
});

test('an audio test reaches the engine, but never the collection', async () => {
  const microphone = studio.audio.views.getSources().find(({ name }) => name === 'Mic/Aux')!;
  const input = microphone.source.getObsInput();
  const expectInEngine = (monitoringType: number) =>
    expect(input.toChange()).toMatchObject({ state: { monitoringType } });
  microphone.setSettings({ monitoringType: 2 });
  const before = await studio.serialize();

  studio.audio.testSource(microphone.sourceId, 'page');
  expectInEngine(1);
  expect(await studio.serialize()).toBe(before);
  // An undo during the test counts after it.
  microphone.setSettings({ monitoringType: 0 });
  expectInEngine(1);
  studio.receive('page-ended', 'child');
  expectInEngine(0);
});

test('an audio test takes no microphone out of a recording', () => {
  const microphone = studio.audio.views.getSources().find(({ name }) => name === 'Mic/Aux')!;
  const streaming = studio.getService<StreamingService>('StreamingService');
  const become = (status: ERecordingState) => {
    streaming.SET_RECORDING_STATUS(status, new Date().toISOString());
    streaming.recordingStatusChange.next(status);
  };
  const read = () => microphone.source.getObsInput().toChange();
  microphone.setSettings({ monitoringType: 0 });
  studio.audio.testSource(microphone.sourceId, 'page');
  expect(read()).toMatchObject({ state: { monitoringType: 1 } });
  become(ERecordingState.Starting);
  studio.audio.testSource(microphone.sourceId, 'page');
  expect(read()).toMatchObject({ state: { monitoringType: 0 } });
  become(ERecordingState.Offline);
});

test('a failed import is told as one: to its page, or in the main window when that has gone', async () => {
  const tools = studio.getService<CollectionToolsService>('CollectionToolsService');
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const load = vi.spyOn(studio.collections, 'loadOverlay');
  const message = 'Unable to import Scenes.overlay. No archive';
  load.mockRejectedValue(new Error('No archive'));
  const importIt = () => tools.importOverlay('page', '/packs/Scenes.overlay');
  expect(await importIt()).toEqual({ isFailure: true, message });
  expect(load).toHaveBeenCalledWith('/packs/Scenes.overlay', 'Scenes (1)');
  expect(studio.messages()).toEqual([]);

  holds.end('page');
  await importIt();
  load.mockResolvedValue();
  await importIt();
  expect(studio.messages()).toEqual([message, 'Successfully loaded Scenes.overlay']);
});
