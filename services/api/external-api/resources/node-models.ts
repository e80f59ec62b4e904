import type { SceneItemState, SceneNodeState } from 'services/scenes';

export function getExternalNodeModel(node: SceneNodeState) {
  const { id, sceneId, sceneNodeType, parentId, display } = node;
  return { id, sceneId, sceneNodeType, parentId, display };
}

/** `name` is that of the item's source. */
export function getExternalSceneItemModel(item: SceneItemState, name: string) {
  const { sceneId, id: sceneItemId, sourceId } = item;
  const ids = [sceneId, sceneItemId, sourceId].map(id => JSON.stringify(id));
  return {
    ...getExternalNodeModel(item),
    sourceId,
    sceneItemId,
    name,
    resourceId: `SceneItem[${ids.join(', ')}]`,
    transform: item.transform,
    visible: item.visible,
    locked: item.locked,
    streamVisible: item.streamVisible,
    recordingVisible: item.recordingVisible,
    scaleFilter: item.scaleFilter,
    blendingMode: item.blendingMode,
    blendingMethod: item.blendingMethod,
    output: item.output,
  };
}
