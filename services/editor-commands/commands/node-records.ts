import type { ItemSettings, Scene, SceneNode } from 'services/scenes';
import { isFolder } from 'services/scenes/records';
import type { CanvasDisplay } from 'services/video/canvas-display';
import { v4 as uuid } from 'uuid';

interface NodePlace {
  id: string;
  /** Empty outside of the recorded folders. */
  parentId: string;
  display: CanvasDisplay;
}

interface FolderRecord extends NodePlace {
  name: string;
}

interface ItemRecord extends NodePlace {
  sourceId: string;
  settings: Omit<ItemSettings, 'display' | 'output'>;
}

/** All that it takes to make a node again. */
export type NodeRecord = FolderRecord | ItemRecord;

/** Top first, as the nodes. */
export function recordNodes(nodes: SceneNode[]): NodeRecord[] {
  return nodes.map(node => {
    const { id, parentId, name } = node;
    if (isFolder(node)) return { id, parentId, display: node.display, name };
    const { display, output: _, ...settings } = node.getSettings();
    return { id, parentId, display, sourceId: node.sourceId, settings };
  });
}

/** Records of nodes that are the same but for their ids. Folders hold the copies of what they held. */
export function copyRecords(records: NodeRecord[]): NodeRecord[] {
  const ids = new Map(records.map(({ id }) => [id, uuid()]));
  return records.map(record => ({
    ...record,
    id: ids.get(record.id)!,
    parentId: ids.get(record.parentId) ?? '',
  }));
}

/** Puts the nodes on top of the scene, or into folders that it has already. */
export function addNodes(scene: Scene, records: NodeRecord[]) {
  for (const record of records.toReversed()) {
    const { id, display } = record;
    if ('name' in record) scene.createFolder(record.name, { id, display });
    else {
      const item = scene.addSource(record.sourceId, { id, display, select: false });
      item.setSettings(record.settings);
    }
  }
  for (const { id, parentId } of records.toReversed()) {
    if (parentId) scene.getNode(id)!.setParent(parentId);
  }
}
