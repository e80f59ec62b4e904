/*
 * Runs the library APIs against a started studio and a local server that stands in for the
 * maker's. Each test calls the API as the store's page would, then looks at what the user would
 * notice: the current page, the scene collections, the items, the message boxes and the downloads
 * requested. Failures and going live are set up through the server and the streaming status, so
 * the services themselves do the work.
 */
import { readFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { EStreamingState } from 'services/streaming';
import { startWidgets } from 'services/widgets/widgets.fixture';
import { eventually } from 'test/helpers/eventually';
import { expect, test, vi } from 'vitest';

async function start() {
  const studio = await startWidgets();
  // Imported only once the fixture has started, so that these modules load into a studio that is
  // already set up.
  const { createAlertboxApi, createOverlaysApi } = await import('./library-api');
  const { Services } = await import('views/services');
  const navigation = Services.NavigationService;
  navigation.navigate('BrowseOverlays');
  const fileOf = (name: string) => `${studio.online.originOf('maker')}/marketplace/${name}`;
  return {
    ...studio,
    Services,
    fileOf,
    api: createOverlaysApi(),
    alertboxApi: createAlertboxApi(),
    overlay: fileOf('harbour.overlay'),
    widget: fileOf('harbour.widget'),
    // Getters in the form of functions: the state changes during a test, and a plain value would
    // keep what it was at the start.
    page: () => navigation.state.currentPage,
    downloads: () => studio.online.requests.filter(({ call }) => call.includes('/marketplace/')),
    collectionNames: () => studio.collections.collections.map(({ name }) => name),
    itemNames: () => studio.scenes.views.activeScene!.getItems().map(({ name }) => name),
  };
}

/**
 * Port and path stay the same, so the host name alone can be the reason for a refusal.
 */
const elsewhere = (address: string) => address.replace('127.0.0.1', 'localhost');

test('an overlay that is refused or fails is told, and of two clicks one installs', async () => {
  const { api, overlay, widget, ...studio } = await start();
  const before = studio.collectionNames();
  await api.installOverlay(elsewhere(overlay), 'Foreign');
  expect(studio.downloads()).toEqual([]);
  // The host is accepted here, but a widget file is no overlay. The install fails later than the
  // one above and gives the second message.
  await api.installOverlayAndWidgets(widget, 'No archive', [widget]);
  expect(studio.messages()).toEqual([
    expect.stringContaining('Ignoring overlay install from untrusted host: localhost'),
    expect.stringContaining('The theme could not be installed.'),
  ]);
  expect([studio.page(), studio.collectionNames()]).toEqual(['BrowseOverlays', before]);

  // Both calls start before either can finish. The first sets the running flag before it awaits
  // anything, so the second returns without installing, and only "First" appears among the
  // collections.
  await Promise.all([
    api.installOverlayAndWidgets(overlay, 'First', [widget]),
    api.installOverlay(overlay, 'Second'),
  ]);
  expect([studio.page(), studio.collectionNames()]).toEqual(['Studio', ['First', ...before]]);
  expect(studio.itemNames()).toEqual(expect.arrayContaining(['Snow', 'Harbour Alerts']));
});

test('a download leaves the studio as it is, and can be cancelled without a complaint', async () => {
  const { api, overlay, Services, ...studio } = await start();
  const before = studio.collectionNames();
  const seen: unknown[] = [];
  // Cancels at the first progress record, so exactly one is seen. Its `false` shows that the app
  // isn't in its loading state while the download runs.
  Services.SceneCollectionsService.downloadProgress.subscribe(() => {
    const { download } = Services.OverlaysPersistenceService.state;
    seen.push([Services.AppService.state.loading, download?.name]);
    Services.OverlaysPersistenceService.cancelDownload();
  });
  await api.installOverlay(overlay, 'Harbour');
  expect(seen).toEqual([[false, 'Harbour']]);
  expect([studio.page(), studio.collectionNames(), studio.messages()]).toEqual([
    'BrowseOverlays',
    before,
    [],
  ]);
  expect(Services.OverlaysPersistenceService.state.download).toBeNull();
});

test('a theme that arrives on air asks first, unless it was chosen there', async () => {
  const { api, overlay, boxes, Services, ...studio } = await start();
  const before = studio.collectionNames();
  const { StreamingService } = Services;
  // The stream goes live when the first progress record arrives: the install begins off air and
  // its download ends on air, which is the case that asks.
  const setLive = () => StreamingService.SET_STREAMING_STATUS(EStreamingState.Live);
  const watch = Services.SceneCollectionsService.downloadProgress.subscribe(setLive);
  const installing = api.installOverlay(overlay, 'Harbour');
  await eventually(() => expect(studio.messages()).toEqual([expect.stringContaining('Harbour')]));
  // The first button of the box, index 0, leaves the theme out, so page and collections stay as
  // they were.
  boxes.answer(boxes.state.boxes[0].id, 0);
  await installing;
  expect([studio.page(), studio.collectionNames()]).toEqual(['BrowseOverlays', before]);
  // The status is still live, but now it was so before the install began. No box appears and the
  // theme is installed.
  watch.unsubscribe();
  await api.installOverlay(overlay, 'Harbour');
  expect([studio.messages(), studio.collectionNames()]).toEqual([[], ['Harbour', ...before]]);
  StreamingService.SET_STREAMING_STATUS(EStreamingState.Offline);
});

test('a theme for several platforms leads an account with Facebook to link another', async () => {
  const { api, overlay, user, Services, downloads } = await start();
  // `linkedPlatforms` is a getter on the prototype of the views, so it has to be replaced there.
  vi.spyOn(Object.getPrototypeOf(user.views), 'linkedPlatforms', 'get').mockReturnValue([
    'facebook',
    'twitch',
  ]);
  await api.installOverlay(overlay, 'Harbour', undefined, true);
  const { currentPage, params } = Services.NavigationService.state;
  // Twitch comes first among the offered platforms but is linked already, so YouTube is next. The
  // address and name travel along, and nothing has been downloaded yet.
  expect([currentPage, { ...params }, downloads()]).toEqual([
    'PlatformMerge',
    { platform: 'youtube', overlayUrl: overlay, overlayName: 'Harbour' },
    [],
  ]);
});

test('widgets stop at a foreign address or a failure, and only a whole list is announced', async () => {
  const { api, alertboxApi, widget, online, Services, ...studio } = await start();
  const push = vi.spyOn(Services.NotificationsService, 'push');
  // The first widget is installed, the second address is refused and the third is never asked for,
  // hence a single download.
  await api.installWidgets([widget, elsewhere(widget), widget]);
  expect([studio.downloads().length, studio.itemNames()[0]]).toEqual([1, 'Harbour Alerts']);
  online.fail('GET /marketplace/harbour.widget', 500, 1);
  // A failed download rejects with its text, for the page to handle, while a refused address
  // resolves after a message box.
  await expect(api.installWidgets([widget])).rejects.toThrow('500');
  expect([studio.page(), push.mock.calls]).toEqual(['BrowseOverlays', []]);

  const onProgress = vi.fn();
  await alertboxApi.installWidgets([widget], onProgress);
  // The last record has a `percent` of 1, so it is a fraction and doesn't run to 100.
  expect(onProgress).toHaveBeenLastCalledWith(expect.objectContaining({ percent: 1 }));
  expect(studio.page()).toBe('Studio');
  expect(push.mock.calls).toMatchObject([
    [
      {
        message: expect.stringMatching(/^Alert Box Theme/),
        action: { method: 'openWidgetThemesMagicLink' },
      },
    ],
  ]);
});

test('collectibles of one file name keep their own files', async () => {
  const { api, scene, fileOf, online, Services } = await start();
  const add = (address: string, type = 'image', sceneId = scene.id) =>
    api.addCollectibleToScene('Badge', sceneId, address, type);
  // Both addresses end in the file name badge.svg. The query of the second holds a path that
  // climbs upwards, which must not lead the local file out of the media directory.
  const [a, b] = [fileOf('a/badge.svg'), fileOf('b/badge.svg?to=/../../x')];
  const ids = await Promise.all([add(a), add(a), add(b, 'video')]);
  // Skips the second result, which repeats the first address. An image keeps its path in `file`, a
  // video in `local_file`.
  const [first, , second] = ids.map(id => scene.getItem(id)!.source.getSettings());
  const files = [String(first.file), String(second.local_file)];
  // Each picture has one letter as its text. Reading "a" and "b" back proves that neither download
  // has overwritten the other.
  expect(files.map(file => />(\w)<\/text/.exec(readFileSync(file, 'utf8'))?.[1])).toEqual([
    'a',
    'b',
  ]);
  expect(dirname(files[1])).toBe(Services.MediaBackupService.mediaDirectory);

  await expect(add(a, 'gif')).rejects.toThrow("Unsupported type. Use 'image' or 'video'");
  await expect(add(elsewhere(a))).rejects.toThrow('Invalid asset URL');
  await expect(add(a, 'image', 'none')).rejects.toThrow("Can't find scene with ID: none");
  // This address was downloaded before. That it can fail now shows that it is fetched again for
  // each call.
  online.fail('GET /marketplace/a/badge.svg', 404);
  await expect(add(a)).rejects.toThrow('Error downloading file to local system');
});
