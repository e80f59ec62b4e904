import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { MessageBoxesService } from 'services/message-boxes';
import type { Scene, SceneItem } from 'services/scenes';
import { outline } from 'services/scenes/outline.fixture';
import { type Studio, startStudio } from 'services/scenes/studio.fixture';
import { makeFolder } from 'test/helpers/folder';
import { beforeEach, expect, test } from 'vitest';
import type { EditorCommandsService } from './index';

let studio: Studio;
let editor: EditorCommandsService;
let scene: Scene;
let items: Record<'a' | 'b' | 'c', SceneItem>;

beforeEach(async () => {
  studio = await startStudio(() => [
    import('services/editor-commands'),
    import('services/message-boxes'),
  ]);
  editor = studio.getService('EditorCommandsService');
  ({ scene } = studio);
  const [c, b, a] = [...'cba'].map(name => scene.createAndAddSource(name, 'color_source'));
  items = { a, b, c };
  studio.dualOutput.convertSingleOutputToDualOutputCollection();
});

test('folders and groups are made, dissolved and removed on both canvases', () => {
  const { b, c } = items;
  editor.executeCommand('CreateFolderCommand', scene.id, 'f', scene.getSelection([b, c]));
  expect(outline(scene)).toBe('A F .B .C a f .b .c');
  editor.executeCommand('RenameFolderCommand', scene.id, c.parentId, 'h');
  expect(outline(scene)).toBe('A H .B .C a h .b .c');
  editor.undo();
  expect(outline(scene)).toBe('A F .B .C a f .b .c');

  const groupFromOrigin = { originSceneId: scene.id, originItemIds: [b.id] };
  const groupId = editor.executeCommand('CreateSceneCommand', 'g', { groupFromOrigin });
  expect(outline(scene)).toBe('A F .G .C a f .g .c');
  expect(outline(studio.scenes.views.getScene(groupId)!)).toBe('B b');
  void editor.executeCommand('RemoveSceneCommand', groupId);
  expect([outline(scene), studio.sources.views.getSource(b.sourceId)]).toEqual([
    'A F .C a f .c',
    null,
  ]);
  editor.undo();

  editor.executeCommand('UngroupSceneCommand', scene.getItems().at(-2)!.id);
  expect(outline(scene)).toBe('A F .B .C a f .b .c');
  editor.executeCommand('UngroupFolderCommand', scene.id, c.parentId);
  expect(outline(scene)).toBe('A B C a b c');
  editor.undo();
  expect(outline(scene)).toBe('A F .B .C a f .b .c');
  void editor.executeCommand('RemoveFolderCommand', scene.id, c.parentId);
  expect(outline(scene)).toBe('A a');
  expect(editor.state.undoMetadata).toHaveLength(4);
});

test('what was chosen on both canvases is back in its folders after an undo', () => {
  const { b, c } = items;
  editor.executeCommand('CreateFolderCommand', scene.id, 'f', scene.getSelection([b, c]));
  const before = outline(scene);
  const folder = scene.getFolder(c.parentId)!.getPartner()!;
  editor.executeCommand('CreateFolderCommand', scene.id, 'g', scene.getSelection([folder, c]));
  expect(outline(scene)).not.toBe(before);
  editor.undo();
  expect(outline(scene)).toBe(before);
});

test('the last scene stays, and of some files the one that is missing is left out and named', async () => {
  const folder = makeFolder();
  const [photo, gone, broken] = ['photo.png', 'gone.png', 'inner/broken.png'].map(name =>
    join(folder, name),
  );
  writeFileSync(photo, '');
  mkdirSync(dirname(broken));
  symlinkSync(gone, broken);
  expect(() => editor.executeCommand('RemoveSceneCommand', scene.id)).toThrow('at least one scene');
  editor.executeCommand('AddFilesCommand', scene.id, [dirname(broken), photo, gone]);
  expect(outline(scene)).toBe('photo.png PHOTO.PNG inner INNER A B C a b c');
  const { boxes } = studio.getService<MessageBoxesService>('MessageBoxesService').state;
  expect(boxes).toMatchObject([{ message: expect.stringContaining(`${broken}\n${gone}`) }]);
  editor.executeCommand('AddFilesCommand', scene.id, [gone]);
  expect(editor.state.undoMetadata).toEqual([{ description: 'Create photo.png' }]);
});

test("edits of one setting become one entry, whose undo leaves the source's other settings alone", () => {
  const { source, sourceId } = items.a;
  const { width } = source.getSettings();
  const separate = editor.joinCommands();
  for (const patch of [{ width: 10 }, { width: 20 }, { height: 30 }]) {
    editor.executeCommand('EditSourceSettingsCommand', sourceId, patch);
  }
  separate();
  source.updateSettings({ color: 7 });
  editor.undo();
  expect(source.getSettings()).toMatchObject({ width: 20, color: 7 });
  editor.undo();
  expect(source.getSettings()).toMatchObject({ width, color: 7 });
});
