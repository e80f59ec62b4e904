import type { Scene, SceneNode } from './index';
import type { Studio } from './studio.fixture';

/** Anything that can be done to a scene, with nodes chosen by chance. */
export function createSteps(
  {
    scenes,
    sources,
    selection,
    dualOutput,
  }: Pick<Studio, 'scenes' | 'sources' | 'selection' | 'dualOutput'>,
  random: () => number,
) {
  const pick = <T>(list: readonly T[]): T | undefined => list[Math.floor(random() * list.length)];
  const chance = () => random() < 0.5;
  const some = (scene: Scene) => scene.getSelection(scene.getNodes().filter(chance));
  const canvas = () => (chance() ? 'vertical' : 'horizontal');
  const isDual = dualOutput.views.dualOutputMode;
  const pair = (node: SceneNode) => dualOutput.createPartnerIfNeeded(node);
  const steps: Record<string, (scene: Scene) => unknown> = {
    'new source': scene =>
      pair(scene.createAndAddSource(`Source ${Math.floor(random() * 99)}`, 'color_source', {})),
    'known source': scene => {
      const source = pick(sources.views.sources);
      if (source && scene.canAddSource(source.sourceId)) {
        pair(scene.addSource(source.sourceId, { display: canvas(), select: chance() }));
      }
    },
    folder: scene => pair(scene.createFolder(`Folder ${Math.floor(random() * 99)}`)),
    'into a folder': scene => {
      const [node, folder] = [pick(scene.getNodes()), pick(scene.getFolders())];
      if (node && node.id !== folder?.id) node.setParent(chance() ? (folder?.id ?? '') : '');
    },
    'place one': scene => {
      const [node, other] = [pick(scene.getNodes()), pick(scene.getNodes())];
      if (!node || !other || scene.getSelection(node).withPartners().isSelected(other)) return;
      if (chance()) node.placeAfter(other.id);
      else node.placeBefore(other.id);
    },
    'place some': scene => {
      const nodes = some(scene);
      const other = pick(nodes.withPartners().getInverted());
      if (other && chance()) nodes.placeAfter(other.id);
      else if (other) nodes.placeBefore(other.id);
    },
    'any order': scene => isDual || scene.setNodesOrder(scene.getNodesIds().filter(chance)),
    transform: scene =>
      some(scene).setTransform({
        position: { x: random() * 100 },
        crop: { top: random() * 9 },
        rotation: random() * 999 - 500,
      }),
    settings: scene =>
      some(scene).setSettings({
        visible: chance(),
        locked: chance(),
        streamVisible: chance(),
        blendingMode: Math.floor(random() * 7),
        display: isDual ? undefined : canvas(),
      }),
    resize: scene => some(scene).scale({ x: 0.5 + random(), y: 0.5 + random() }),
    'hide everywhere': () => pick(sources.views.sources)?.setForceHidden(chance()),
    select: scene => selection.select(scene.getNodes().filter(chance)),
    deselect: scene => pick(scene.getNodes())?.deselect(),
    copy: scene => {
      if (scene.nodes.length > 30) return;
      some(scene).copyTo(scene.id, pick(scene.getFolders())?.id, chance());
    },
    'remove one': scene => pick(scene.getNodes())?.remove(),
    'remove some': scene => chance() && some(scene).remove(),
    'remove everywhere': () =>
      chance() && pick(sources.views.sources.filter(({ type }) => type !== 'scene'))?.remove(),
    ungroup: scene => pick(scene.getFolders())?.ungroup(),
    'new scene': () => {
      if (scenes.getSceneIds().length < 4) scenes.createScene('Scene', { makeActive: chance() });
    },
    'remove the scene': scene => random() < 0.2 && scene.remove(),
    'switch the scene': scene => scene.makeActive(),
    rename: scene => scene.setName(`Scene ${Math.floor(random() * 99)}`),
  };
  const names = Object.keys(steps);
  return () => {
    const name = pick(names)!;
    steps[name](pick(scenes.views.scenes)!);
    return name;
  };
}
