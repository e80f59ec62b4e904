/*
 * Builds the functions that the library pages may call, and carries their requests to the
 * services. Arguments arrive as unknown values and are checked or turned into strings first.
 * Overlay installs go through one guarded `install`, which may lead to linking a platform instead,
 * and their failures end in a message box. Widget lists and collectibles reject with a text for
 * the page. The editor is shown only after something has been installed.
 */
import type { Observable } from 'rxjs';
import { getFailureText } from 'services/api/failure-text';
import { $t } from 'services/i18n';
import { ENotificationType } from 'services/notifications';
import type { PlatformName } from 'services/platforms';
import { hostNameOf } from 'services/theme-library/trusted-hosts';
import type { DownloadProgress } from 'util/download';
import { Services } from 'views/services';
import { requireLibraryOverlay, showStudio, tellFailure } from './installs';

/** A theme that wants several platforms offers the first of them that the account lacks. */
const offeredPlatforms: PlatformName[] = ['twitch', 'youtube', 'kick', 'trovo'];

/** The store's page gets the text, whichever process has failed. */
function passOn(failure: unknown): never {
  throw new Error(getFailureText(failure));
}

async function withProgress<T>(
  progress: Observable<DownloadProgress>,
  callback: unknown,
  work: () => Promise<T>,
) {
  // Without a function to call there is no need to subscribe, and the work runs just the same.
  if (typeof callback !== 'function') return work();
  const subscription = progress.subscribe(record => callback(record));
  // Ends the subscription on failure too, or the page's callback would get the progress of later
  // installs.
  return work().finally(() => subscription.unsubscribe());
}

/** False when it has stopped at an address that isn't the library's. */
async function installWidgetFiles(urls: unknown) {
  if (!Array.isArray(urls)) throw new Error('The widgets must be a list of addresses');
  for (const url of urls) {
    // One after another, in the order of the list. Widgets installed before a refusal or a failure
    // stay in place.
    if (await Services.ThemeLibraryService.actions.return.installWidget(String(url))) continue;
    tellFailure(`Ignoring widget install from untrusted host: ${hostNameOf(url)}`);
    return false;
  }
  return true;
}

async function installWidgets(message: string, urls: unknown, progressCallback?: unknown) {
  const { JsonrpcService, NotificationsService, ThemeLibraryService } = Services;
  // A refused address gives false and has been told already. A failure is thrown on to the page.
  // Neither gets as far as the notification.
  const isWhole = await withProgress(ThemeLibraryService.widgetProgress, progressCallback, () =>
    installWidgetFiles(urls),
  ).catch(passOn);
  if (!isWhole) return;
  showStudio();
  NotificationsService.actions.push({
    message,
    type: ENotificationType.SUCCESS,
    lifeTime: 8000,
    showTime: false,
    action: JsonrpcService.createRequest('MagicLinkService', 'openWidgetThemesMagicLink'),
  });
}

/** Undefined when the theme can be installed as things are. */
function findPlatformToMerge(): PlatformName | undefined {
  const { linkedPlatforms } = Services.UserService.views;
  if (!linkedPlatforms.includes('facebook')) return;
  if (Services.RestreamService.shouldGoLiveWithRestream) return;
  // With Facebook and Twitch linked this gives YouTube. With all four linked as well as Facebook
  // nothing is left to offer, and it falls back to Facebook itself.
  return offeredPlatforms.find(platform => !linkedPlatforms.includes(platform)) ?? 'facebook';
}

/** What the library of overlays, widget themes and collectibles may ask for. */
export function createOverlaysApi() {
  const { NavigationService, SceneCollectionsService, ScenesService, ThemeLibraryService } =
    Services;
  // Shared by both ways to install an overlay, but separate for each API that is created.
  let isRunning = false;

  /** False when nothing was begun, or the user has cancelled it. */
  async function install(url: unknown, name: unknown, onProgress?: unknown, merge?: unknown) {
    requireLibraryOverlay(url);
    if (typeof name !== 'string') throw new Error('The theme has no name');
    if (isRunning) {
      // A second click: a box would hide the progress of the first.
      console.warn('Already installing a theme');
      return false;
    }
    // The platforms are looked at only when the page asked for it with `merge`.
    const platform = merge && findPlatformToMerge();
    if (platform) {
      const params = { platform, overlayUrl: url, overlayName: name };
      NavigationService.actions.navigate('PlatformMerge', params);
      return false;
    }
    // Nothing is awaited between the check of this flag and here, so two calls in quick succession
    // can't both get through.
    isRunning = true;
    try {
      // The `await` matters: with a bare `return` the `finally` would clear the flag while the
      // install is still running.
      return await withProgress(SceneCollectionsService.downloadProgress, onProgress, () =>
        SceneCollectionsService.actions.return.installOverlay(url, name),
      );
    } finally {
      // Also after a failure or a cancelled download. Otherwise one of these would block every
      // later install from this page.
      isRunning = false;
    }
  }

  return {
    async installOverlay(url: unknown, name: unknown, onProgress?: unknown, merge?: unknown) {
      // After a failure `tellFailure` gives undefined, so the editor opens only when `install` has
      // returned true.
      if (await install(url, name, onProgress, merge).catch(tellFailure)) showStudio();
    },

    installWidgets: (urls: unknown) =>
      installWidgets(
        $t('Widget Theme installed & activated. Click here to manage your Widget Profiles.'),
        urls,
      ),

    async installOverlayAndWidgets(url: unknown, name: unknown, widgetUrls: unknown) {
      try {
        // No `merge` is passed, so this way never leads to linking a platform. Without the overlay
        // the widgets are left out too.
        if (!(await install(url, name))) return;
        // The result is ignored on purpose of order: the overlay is in place, so the editor opens
        // even when a widget's address was refused. A widget that throws goes to the `catch`
        // instead.
        await installWidgetFiles(widgetUrls);
        showStudio();
      } catch (failure) {
        tellFailure(failure);
      }
    },

    getScenes() {
      const { scenes, activeSceneId } = ScenesService.views;
      // Plain objects with three fields, so the page gets no more of a scene than these.
      return scenes.map(({ id, name }) => ({ id, name, isActiveScene: id === activeSceneId }));
    },

    addCollectibleToScene: (name: unknown, sceneId: unknown, assetURL: unknown, type: unknown) =>
      ThemeLibraryService.actions.return
        .addCollectible(String(name), String(sceneId), String(assetURL), String(type))
        .catch(passOn),

    eligibleToRestream: () => true,
  };
}

export const createAlertboxApi = () => ({
  installWidgets: (urls: unknown, progressCallback?: unknown) =>
    installWidgets(
      $t('Alert Box Theme installed & activated. Click here to manage your Widget Profiles.'),
      urls,
      progressCallback,
    ),
});
