import { rmSync } from 'node:fs';
import { hostname } from 'node:os';
import { join } from 'node:path';
import { startDisplay } from 'test/helpers/display';
import { answerBox, dismissTips } from 'test/helpers/editor';
import { makeFolder } from 'test/helpers/folder';
import { logInWithTwitch } from 'test/helpers/login';
import { paint } from 'test/helpers/paint';
import { type Color, Preview } from 'test/helpers/preview';
import { RunningStudio, waitFor } from 'test/helpers/studio';
import { type OnlineServices, startOnlineServices } from 'test/stand-ins/online-services';
import { expect, onTestFinished, test } from 'vitest';

const red: Color = [255, 0, 0];
const black: Color = [0, 0, 0];
const patiently = { timeout: 20_000 };
const fourStarts = 240_000;

/** A studio on a display of its own, whose user logs in. */
async function startComputer(online: OnlineServices) {
  const display = await startDisplay();
  const environment = { ...display.environment, ...online.environment };
  let studio = new RunningStudio({ environment });
  onTestFinished(async () => {
    await studio.closeAndRemoveData();
    await display.stop();
  });
  await Preview.find(studio);
  await dismissTips(studio);
  const ask = <T>(service: string, member: string) =>
    studio.evaluate<T>('main', `sm.getResource('${service}').${member}`);
  const findPreview = async () => {
    await waitFor('the end of loading', async () => !(await ask('AppService', 'state.loading')));
    return Preview.find(studio);
  };

  return {
    ask,
    async logIn() {
      await logInWithTwitch(studio);
    },
    close: () => studio.close(),
    async startAgain() {
      studio = new RunningStudio({ environment, folder: studio.folder });
      await Preview.find(studio);
    },
    async moveThePicture(x: number) {
      const picture = `views.activeScene.getNodeByName('Picture')`;
      await ask('ScenesService', `${picture}.setTransform({ position: { x: ${x}, y: 100 } })`);
      await ask('SceneCollectionsService', 'actions.return.save()');
    },
    async confirm(message: string) {
      await answerBox(await studio.page('main'), message, 'OK');
    },
    async showsThePicture(x: number) {
      const preview = await findPreview();
      await preview.shows(x + 200, 300, red);
      for (const beside of [x - 30, x + 430]) await preview.shows(beside, 300, black);
    },
  };
}

test(
  'two studios of one account get the same scenes, and keep what was changed on both',
  async () => {
    const online = await startOnlineServices();
    onTestFinished(() => online.stop());
    const file = await paint(join(makeFolder(), 'picture.png'), 'red', '400x400');
    const [first, second] = await Promise.all([startComputer(online), startComputer(online)]);
    const collections = 'SceneCollectionsService';
    const reachesTheServer = (x: number) =>
      expect
        .poll(async () => {
          await first.ask(collections, 'actions.return.safeSync()');
          return online.collections.all[1]?.data;
        }, patiently)
        .toContain(`"x": ${x}`);

    await first.logIn();
    await first.ask(collections, `actions.return.create({ name: 'Show' })`);
    const sceneId = await first.ask('ScenesService', 'state.activeSceneId');
    const command = ['CreateNewItemCommand', sceneId, 'Picture', 'image_source', { file }];
    await first.ask(
      'EditorCommandsService',
      `actions.executeCommand(...${JSON.stringify(command)})`,
    );
    await expect
      .poll(() => first.ask('MediaBackupService', 'state.files[0]?.serverId'), patiently)
      .toBe(1);
    await first.moveThePicture(100);
    await first.showsThePicture(100);
    // At its end the studio waits only briefly for a slow server.
    await reachesTheServer(100);
    await first.close();

    // The second computer has no such file.
    rmSync(file);
    await second.logIn();
    const names = () => second.ask(collections, 'collections.map(({ name }) => name)');
    await expect.poll(names, patiently).toEqual(['Show', 'Scenes']);
    await second.showsThePicture(100);

    const comeBack = online.fail(/scene-collection/, 'hang-up');
    await first.startAgain();
    await first.showsThePicture(100);
    await first.moveThePicture(700);
    await second.moveThePicture(1300);
    await second.close();
    comeBack();

    await reachesTheServer(700);
    await second.startAgain();
    const ownName = `Show (edited on ${hostname()})`;
    await expect.poll(names, patiently).toEqual(['Show', ownName, 'Scenes']);
    await second.confirm('was edited on another computer');
    await second.showsThePicture(1300);
    await expect.poll(() => online.collections.all[2]?.data, patiently).toContain('"x": 1300');
    await first.ask(collections, 'actions.return.safeSync()');
    await first.showsThePicture(700);
    expect(online.collections.all.map(({ name }) => name)).toEqual(['Scenes', 'Show', ownName]);
    expect(online.media.all).toHaveLength(1);
  },
  fourStarts,
);
