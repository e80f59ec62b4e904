import type { Settings } from 'obs-api';
import { Inject } from 'services/core';
import type { DualOutputService } from 'services/dual-output';
import type { Scene, SceneNode, ScenesService } from 'services/scenes';
import { addNodes, copyRecords, type NodeRecord, recordNodes } from 'services/scenes/node-records';
import { isItem } from 'services/scenes/records';
import type { FilterState, SourceFiltersService } from 'services/source-filters';
import type { Source, SourcesService } from 'services/sources';
import type { PropertiesManagerSettings } from 'services/sources/records';

interface ClipboardSourceRecord {
  source: { sourceId: string; name: string; type: string };
  settings: Settings;
  propertiesManagerType: string;
  propertiesManagerSettings: PropertiesManagerSettings;
  filters: FilterState[];
}

/** Nodes with all that they show. The ids are those of the collection that they come from. */
export interface CarriedNodes {
  /** A scene comes after the sources in it. */
  sources: Record<string, ClipboardSourceRecord>;
  /** The copied nodes, and those of each scene that they show. */
  scenesNodes: { current: NodeRecord[]; [sceneId: string]: NodeRecord[] };
}

export const noNodes = (): CarriedNodes => ({ sources: {}, scenesNodes: { current: [] } });

/** Takes nodes from one collection to another. */
export class NodeCarrier {
  @Inject() private scenesService!: ScenesService;
  @Inject() private sourcesService!: SourcesService;
  @Inject() private sourceFiltersService!: SourceFiltersService;
  @Inject() private dualOutputService!: DualOutputService;

  pack(copied: SceneNode[]): CarriedNodes {
    const { sources, scenesNodes } = noNodes();
    const packNodes = (key: string, nodes: SceneNode[]) => {
      scenesNodes[key] = recordNodes(nodes);
      for (const { sourceId, source } of nodes.filter(isItem)) {
        if (sources[sourceId]) continue;
        const scene = this.scenesService.views.getScene(sourceId);
        if (scene) packNodes(sourceId, scene.getNodes());
        sources[sourceId] = this.packSource(source);
      }
    };
    packNodes('current', copied);
    return structuredClone({ sources, scenesNodes });
  }

  /** Answers the ids of the nodes that the scene has got. */
  unpack({ sources, scenesNodes }: CarriedNodes, scene: Scene): string[] {
    const sourceIds = new Map<string, string>();
    for (const [oldId, record] of Object.entries(sources)) {
      const id = this.createSource(record);
      if (!id) continue;
      sourceIds.set(oldId, id);
      for (const filter of record.filters) this.sourceFiltersService.addCopy(id, filter);
      const nested = this.scenesService.views.getScene(id);
      if (nested) this.fill(nested, scenesNodes[oldId], sourceIds);
    }
    return this.fill(scene, scenesNodes.current, sourceIds);
  }

  private packSource(source: Source): ClipboardSourceRecord {
    const { sourceId, name, type, propertiesManagerType, propertiesManagerSettings } = source;
    return {
      source: { sourceId, name, type },
      settings: source.getSettings(),
      propertiesManagerType,
      propertiesManagerSettings,
      filters: this.sourceFiltersService.getFilters(sourceId),
    };
  }

  private createSource({ source: { name, type }, ...record }: ClipboardSourceRecord) {
    if (type === 'scene') return this.scenesService.createScene(name).id;
    return this.sourcesService.createSource(name, type, record.settings, {
      propertiesManager: record.propertiesManagerType,
      propertiesManagerSettings: record.propertiesManagerSettings,
    })?.sourceId;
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
