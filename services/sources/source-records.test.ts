import { join } from 'node:path';
import type { ClipboardService } from 'services/clipboard';
import type { EditorCommandsService } from 'services/editor-commands';
import { enterModes } from 'services/modes.fixture';
import type { OverlaysPersistenceService } from 'services/scene-collections';
import { type Collections, startCollections } from 'services/scene-collections/collections.fixture';
import { makeFolder } from 'test/helpers/folder';
import { beforeEach, expect, test, vi } from 'vitest';

vi.mock('shell/client/clipboard', () => ({
  readClipboard: async () => ({ text: '', files: [] }),
  clearClipboard: () => {},
}));

let studio: Collections;
let editor: EditorCommandsService;
let clipboard: ClipboardService;

beforeEach(async () => {
  studio = await startCollections();
  editor = studio.getService('EditorCommandsService');
  clipboard = studio.getService('ClipboardService');
});

const findDesktop = () => studio.sources.views.getSourceByChannel(1)!;
const findFilm = () => studio.sources.views.getSourcesByName('Film').at(-1)!;

/** All that the studio and the engine know of it. */
function describeFilm() {
  const { sourceId, state } = findFilm();
  const input = studio.obs.InputFactory.fromName(sourceId)!;
  const { muted, volume, flags, syncOffset, audioMixers, monitoringType } = input;
  const { settings, deinterlaceMode, deinterlaceFieldOrder, lastSize } = input;
  const text = JSON.stringify({
    state,
    mixer: studio.audio.state.audioSources[sourceId],
    sound: { muted, volume, flags, syncOffset, audioMixers, monitoringType },
    picture: { settings, deinterlaceMode, deinterlaceFieldOrder, lastSize },
    attached: input.filters.map(({ name, enabled, settings }) => ({ name, enabled, settings })),
    filters: studio.filters.state.filters[sourceId],
    hotkeys: studio.hotkeys.recordHotkeys({ sourceId }),
  });
  const named = text.replaceAll(findDesktop().sourceId, 'the desktop');
  return JSON.parse(named.replaceAll(sourceId, 'its id'));
}

function makeFilm(channel?: number) {
  const film = editor.executeCommand(
    'CreateNewItemCommand',
    studio.scenes.views.activeSceneId,
    'Film',
    'ffmpeg_source',
    { looping: true },
    { sourceAddOptions: { channel, deinterlaceMode: 3, deinterlaceFieldOrder: 1 } },
  );
  const { sourceId } = film;
  film.getObsInput().lastSize = { width: 1366, height: 768 };
  const sound = { monitoringType: 2, audioMixers: 0b101, syncOffset: -1500, forceMono: true };
  studio.audio.setSettings(sourceId, { ...sound, muted: true, mixerHidden: true });
  studio.audio.setFader(sourceId, { mul: 0.2 });
  studio.filters.add(sourceId, 'mask_filter', 'Round', { image_path: '/masks/round.png' });
  studio.filters.setVisibility(sourceId, 'Round', false);
  const quieter = { ratio: 32, sidechain_source: findDesktop().sourceId };
  studio.filters.add(sourceId, 'compressor_filter', 'Under the desktop', quieter);
  studio.filters.addPresetFilter(sourceId, 'luts/sepia.png');
  const modifiers = { alt: false, ctrl: false, shift: false, meta: false };
  const talk = { actionName: 'PUSH_TO_TALK', bindings: [{ key: 'KeyV', modifiers }] };
  studio.hotkeys.addHotkeys([talk], { sourceId });
  studio.hotkeys.bindHotkeys();
  return film;
}

function copyFilm() {
  studio.selection.select(studio.scenes.views.activeScene!.getItems());
  clipboard.copy();
}

const ways: {
  way: string;
  carry(): unknown;
  /** On which the source is heard, when it is a device. */
  channel?: number;
  isCopy?: boolean;
  except?: object;
  isBusy?: boolean;
}[] = [
  { way: 'a save and a load', carry: () => studio.collections.load(studio.activeId()) },
  {
    way: 'a removal that is undone',
    carry() {
      void editor.executeCommand('RemoveSourceCommand', findFilm().sourceId);
      expect(findFilm()).toBeUndefined();
      editor.undo();
    },
  },
  {
    way: 'adding that is undone and redone',
    carry() {
      editor.undo();
      editor.redo();
    },
  },
  {
    way: 'the clipboard, to another collection',
    carry: async () => {
      copyFilm();
      await studio.collections.create();
      await clipboard.paste();
    },
    isCopy: true,
  },
  {
    way: 'the clipboard, back to its own collection',
    carry: async () => {
      copyFilm();
      await studio.collections.load(studio.activeId());
      await clipboard.paste();
    },
    isCopy: true,
    except: { hotkeys: [] },
  },
  {
    way: 'a duplicate',
    carry: async () => {
      copyFilm();
      await clipboard.paste(true);
    },
    isCopy: true,
    except: { hotkeys: [] },
  },
  {
    way: 'the sound devices that an overlay leaves alone',
    channel: 3,
    carry: async () => {
      studio.scenes.views.activeScene!.clear();
      const path = join(makeFolder(), 'Theme.overlay');
      await studio
        .getService<OverlaysPersistenceService>('OverlaysPersistenceService')
        .saveOverlay(path);
      await studio.collections.loadOverlay(path, 'Theme');
    },
    // Where the user can see that it is muted.
    except: { mixer: expect.objectContaining({ mixerHidden: false }) },
  },
];

test.each(ways.flatMap(way => [way, { ...way, way: `${way.way}, in all modes`, isBusy: true }]))(
  'a source is the same after $way',
  async ({ carry, channel, isCopy = false, except, isBusy }) => {
    if (isBusy) await enterModes(studio.getService);
    if (channel) studio.sources.views.getSourceByChannel(channel)!.remove();
    const { sourceId } = makeFilm(channel);
    const before = describeFilm();
    await carry();
    expect(describeFilm()).toEqual({ ...before, ...except });
    expect(findFilm().sourceId !== sourceId).toBe(isCopy);
    expect(studio.hotkeys.getBoundHotkeys()).toHaveLength(1);
  },
);
