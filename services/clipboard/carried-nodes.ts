import { Inject } from 'services/core';
import type { DualOutputService } from 'services/dual-output';
import type { HotkeysService } from 'services/hotkeys';
import type { Scene, SceneNode, ScenesService } from 'services/scenes';
import { addNodes, copyRecords, type NodeRecord, recordNodes } from 'services/scenes/node-records';
import { isItem } from 'services/scenes/records';
import { addStoredFilters, redirectSidechains } from 'services/source-filters/stored-filters';
import type { SourcesService } from 'services/sources';
import { recordSource, restoreSources, type SourceRecord } from 'services/sources/source-records';
import { isRecord } from 'util/records';
import { v4 as uuid } from 'uuid';

/** Nodes with all that they show. The ids are those of the collection that they come from. */
export interface CarriedNodes {
  /** A scene comes after the sources in it. */
  sources: Record<string, SourceRecord>;
  /** The copied nodes, and those of each scene that they show. */
  scenesNodes: { current: NodeRecord[]; [sceneId: string]: NodeRecord[] };
}

export const noNodes = (): CarriedNodes => ({ sources: {}, scenesNodes: { current: [] } });

/** Takes nodes from one collection to another. */
export class NodeCarrier {
  @Inject() private scenesService!: ScenesService;
  @Inject() private sourcesService!: SourcesService;
  @Inject() private hotkeysService!: HotkeysService;
  @Inject() private dualOutputService!: DualOutputService;

  pack(copied: SceneNode[]): CarriedNodes {
    const { sources, scenesNodes } = noNodes();
    const packNodes = (key: string, nodes: SceneNode[]) => {
      scenesNodes[key] = recordNodes(nodes);
      for (const { sourceId, source } of nodes.filter(isItem)) {
        if (sources[sourceId]) continue;
        const scene = this.scenesService.views.getScene(sourceId);
        if (scene) packNodes(sourceId, scene.getNodes());
        sources[sourceId] = recordSource(source);
      }
    };
    packNodes('current', copied);
    return structuredClone({ sources, scenesNodes });
  }

  /** Answers the ids of the nodes that the scene has got. `findDevice` is for sources that were not copied. */
  unpack(
    { sources, scenesNodes }: CarriedNodes,
    scene: Scene,
    findDevice: (oldId: string) => string | undefined,
  ): string[] {
    const sourceIds = new Map<string, string>();
    for (const [oldId, record] of Object.entries(sources)) {
      const id = this.createSource(record);
      if (!id) continue;
      sourceIds.set(oldId, id);
      const nested = this.scenesService.views.getScene(id);
      if (nested) this.fill(nested, scenesNodes[oldId], sourceIds);
    }
    redirectSidechains(sourceIds.values(), id => sourceIds.get(id) ?? findDevice(id));
    this.hotkeysService.bindHotkeys();
    return this.fill(scene, scenesNodes.current, sourceIds);
  }

  private createSource({ channel: _, hotkeys, ...record }: SourceRecord): string | undefined {
    const { name, type, filters } = record;
    if (type === 'scene') {
      const { id } = this.scenesService.createScene(name);
      addStoredFilters(id, filters?.items);
      return id;
    }
    const id = `${type}_${uuid()}`;
    // Two sources under one id would take the file from each other.
    const { mediaBackup } = record.propertiesManagerSettings ?? {};
    if (isRecord(mediaBackup)) delete mediaBackup.localId;
    // Back in its own collection, or in a copy of that, the original answers to the keys.
    const isBesideOriginal = this.sourcesService.views.getSource(record.id) !== null;
    restoreSources([{ ...record, id, hotkeys: isBesideOriginal ? [] : hotkeys }]);
    return this.sourcesService.views.getSource(id)?.sourceId;
  }

  /** The two collections need not agree on dual output. */
  private fill(scene: Scene, records: NodeRecord[], sourceIds: Map<string, string>): string[] {
    const { views } = this.dualOutputService;
    const copies = copyRecords(
      records
        .filter(({ display }) => display === 'horizontal' || views.hasSceneNodeMaps)
        .filter(record => 'name' in record || sourceIds.has(record.sourceId)),
    );
    addNodes(scene, copies, sourceIds);
    const unpaired = copies.filter(({ id }) => !views.getDualOutputNodeId(id, scene.id));
    if (views.hasSceneNodeMaps) this.dualOutputService.createPartnerNodes(scene.id, unpaired);
    const added = scene.getSelection(copies).withPartners();
    return added.getNodes().map(({ id }) => id);
  }
}
