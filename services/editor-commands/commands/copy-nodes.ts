import { Inject } from 'services/core';
import type { DualOutputService } from 'services/dual-output';
import { $t } from 'services/i18n';
import type { SceneCollectionsService } from 'services/scene-collections';
import type { Scene, SceneNode, ScenesService } from 'services/scenes';
import { addNodes, copyRecords, type NodeRecord, recordNodes } from 'services/scenes/node-records';
import { originalTransform } from 'services/scenes/records';
import type { Selection } from 'services/selection';
import type { Source } from 'services/sources';
import type { CanvasDisplay } from 'services/video/canvas-display';
import { getDefined } from 'util/defined';
import { AddNodesCommand } from './add-nodes';
import { firstName } from './first-name';

/** Puts copies of nodes and of their partners on top of a scene, and answers them. */
export class CopyNodesCommand extends AddNodesCommand {
  @Inject() private scenesService!: ScenesService;
  @Inject() private dualOutputService!: DualOutputService;
  @Inject() private sceneCollectionsService!: SceneCollectionsService;

  readonly description: string;

  private readonly scene: Scene;
  private readonly copies: NodeRecord[];
  private readonly duplicated: Source[];
  /** In the order of the copies, when those are to be their vertical partners. */
  private readonly partneredIds: string[] = [];

  constructor(
    selection: Selection,
    destSceneId: string,
    duplicateSources = false,
    /** Takes the selected nodes alone, and puts all copies onto this canvas. */
    display?: CanvasDisplay,
  ) {
    super();
    selection.freeze();
    this.description = $t('Paste %{nodeName}', { nodeName: firstName(selection) });
    this.scene = getDefined(this.scenesService.views.getScene(destSceneId));
    const copied = display ? selection : selection.withPartners();
    const sources = copied.getSources();
    if (!sources.every(({ sourceId }) => this.scene.canAddSource(sourceId))) {
      throw new Error('A scene can not be pasted into itself');
    }
    this.duplicated = duplicateSources ? sources : [];

    const originals = recordNodes(copied.getNodes());
    this.copies = copyRecords(originals).map(copy =>
      display ? { ...copy, display, partnerId: undefined } : copy,
    );
    const { views } = this.dualOutputService;
    if (display === 'vertical' && views.dualOutputMode && !views.hasNodeMap(selection.sceneId)) {
      this.partneredIds = originals.map(({ id }) => id);
      for (const copy of this.copies) {
        if (!('settings' in copy)) continue;
        copy.settings = { ...copy.settings, transform: originalTransform };
        delete copy.box;
      }
    }
  }

  execute(): SceneNode[] {
    const { scene, copies } = this;
    addNodes(scene, copies, this.duplicateSources());
    this.partneredIds.forEach((id, index) => {
      this.sceneCollectionsService.createNodeMapEntry(scene.id, id, copies[index].id);
    });
    return scene.getSelection(copies).getNodes();
  }

  protected selectAdded() {
    return this.scene.getSelection(this.copies);
  }

  /** From the id of each source that allows it to that of its duplicate. */
  private duplicateSources(): Map<string, string> {
    return new Map(
      this.duplicated.flatMap(source => {
        const copy = source.duplicate();
        return copy ? [[source.sourceId, copy.sourceId] as const] : [];
      }),
    );
  }
}
