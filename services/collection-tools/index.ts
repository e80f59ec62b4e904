import { basename, parse } from 'node:path';
import { getFailureText } from 'services/api/failure-text';
import { Inject, Service } from 'services/core';
import { $t } from 'services/i18n';
import type { MessageBoxesService } from 'services/message-boxes';
import type { PageHoldsService } from 'services/page-holds';
import type {
  OverlaysPersistenceService,
  SceneCollectionsService,
} from 'services/scene-collections';
import type { ScenesService } from 'services/scenes';
import type { WidgetsService } from 'services/widgets';

/** How some work has ended, in words for the user. */
export interface Outcome {
  isFailure: boolean;
  title?: string;
  message: string;
}

const success = (message: string): Outcome => ({ isFailure: false, message });
const failure = (message: string): Outcome => ({ isFailure: true, message });

function failed(text: string, error: unknown): Outcome {
  console.error(text, error);
  return failure(`${text} ${getFailureText(error)}`);
}

const converted = (path: string) =>
  success($t('Successfully converted %{filename}', { filename: basename(path) }));
const notSaved = (path: string) => $t('Unable to save %{filename}.', { filename: basename(path) });
const notConverted = () => $t('Unable to convert dual output collection.');

/**
 * Work that the settings window starts and that can outlast it. Each method takes the hold of the
 * page that asks. That page gets the outcome; if it has gone, the main window shows it instead.
 */
export class CollectionToolsService extends Service {
  @Inject() private messageBoxesService!: MessageBoxesService;
  @Inject() private overlaysPersistenceService!: OverlaysPersistenceService;
  @Inject() private pageHoldsService!: PageHoldsService;
  @Inject() private sceneCollectionsService!: SceneCollectionsService;
  @Inject() private scenesService!: ScenesService;
  @Inject() private widgetsService!: WidgetsService;

  /** Its success needs no words: the widget is in the scene. */
  importWidget(holdId: string, path: string) {
    const notImported = $t('Unable to import %{filename}.', { filename: basename(path) });
    return this.run(holdId, notImported, async () => {
      await this.widgetsService.loadWidgetFile(path, this.scenesService.views.activeSceneId);
      return undefined;
    });
  }

  /** A menu starts it, so no page is there to tell of a failure. */
  exportWidget(path: string, itemId: string) {
    return this.run('', notSaved(path), async () => {
      await this.widgetsService.saveWidgetFile(path, itemId);
      return undefined;
    });
  }

  exportOverlay(holdId: string, path: string) {
    const filename = basename(path);
    return this.run(holdId, notSaved(path), async () => {
      await this.overlaysPersistenceService.saveOverlay(path);
      return success($t('Successfully saved %{filename}', { filename }));
    });
  }

  /** As a new collection, which is named after the file. */
  importOverlay(holdId: string, path: string) {
    const collections = this.sceneCollectionsService;
    const { name, base } = parse(path);
    return this.run(holdId, $t('Unable to import %{filename}.', { filename: base }), async () => {
      await collections.loadOverlay(path, collections.suggestName(name));
      return success($t('Successfully loaded %{filename}.overlay', { filename: name }));
    });
  }

  /** Switches to a copy of that collection without its vertical canvas. */
  convertCollection(holdId: string, collectionId?: string) {
    return this.convert(holdId, collectionId, converted);
  }

  convertActiveCollection(holdId: string) {
    return this.convert(holdId, undefined, () => ({
      ...success($t('Successfully converted scene collection.')),
      title: $t('Success'),
    }));
  }

  /** The vertical items go, or move to the horizontal canvas. With a path the copy is exported too. */
  convertAndExport(holdId: string, assignToHorizontal: boolean, filepath?: string) {
    const finish = async (path: string) => {
      if (!filepath) return converted(path);
      return this.overlaysPersistenceService.saveOverlay(filepath).then(
        () =>
          success(
            $t('Successfully saved %{filename} to %{filepath}', {
              filename: basename(path),
              filepath,
            }),
          ),
        error => failed(notSaved(filepath), error),
      );
    };
    return this.convert(holdId, undefined, finish, assignToHorizontal);
  }

  private convert(
    holdId: string,
    id: string | undefined,
    finish: (path: string) => Outcome | Promise<Outcome>,
    assignToHorizontal = false,
  ) {
    const collections = this.sceneCollectionsService;
    return this.run(holdId, notConverted(), async () => {
      const { activeCollection } = collections;
      const collection = id ? collections.getCollection(id) : activeCollection;
      if (!collection || !collections.isDualOutput(collection)) {
        const text =
          !collection || collection.id === activeCollection?.id
            ? $t('The active scene collection is not a dual output scene collection.')
            : $t('"%{name}" is not a dual output scene collection.', { name: collection.name });
        return { ...failure(text), title: $t('Invalid Scene Collection') };
      }
      const path = await collections.convertDualOutputCollection(assignToHorizontal, id);
      return path ? finish(path) : failure(notConverted());
    });
  }

  private async run(
    holdId: string,
    failureText: string,
    work: () => Promise<Outcome | undefined>,
  ): Promise<Outcome | undefined> {
    const outcome = await work().catch(error => failed(failureText, error));
    if (!outcome || this.pageHoldsService.isHeld(holdId)) return outcome;
    const { isFailure, ...texts } = outcome;
    void this.messageBoxesService.show({ ...texts, type: isFailure ? 'error' : 'info' });
    return undefined;
  }
}
