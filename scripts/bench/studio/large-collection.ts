import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { Preview } from 'test/helpers/preview';
import { RunningStudio } from 'test/helpers/studio';

const times = <T>(length: number, make: (index: number) => T) =>
  Array.from({ length }, (_, index) => make(index));

const list = (nodeType: string, items: object[]) => ({ schemaVersion: 1, nodeType, items });

/** Each scene has a background, red or blue by turns, and 49 small items of ten sources on it. */
function createCollection() {
  const source = (id: string, settings: object) => ({
    id,
    name: id,
    type: 'color_source',
    settings,
  });
  const item = (id: string, sourceId: string, x = 0, y = 0) => ({
    sceneNodeType: 'item',
    id,
    sourceId,
    x,
    y,
  });
  const scene = (number: number) => ({
    id: `scene ${number}`,
    name: `Scene ${number}`,
    sceneItems: list('SceneItemsNode', [
      item(`${number}`, number % 2 ? 'blue' : 'red'),
      ...times(49, index =>
        item(`${number} ${index}`, `small ${index % 10}`, index * 37, (index * 53) % 400),
      ),
    ]),
  });
  return {
    schemaVersion: 4,
    nodeType: 'RootNode',
    sources: list('SourcesNode', [
      source('red', { color: 0xff0000ff }),
      source('blue', { color: 0xffff0000 }),
      ...times(10, index => source(`small ${index}`, { width: 20, height: 20 })),
    ]),
    scenes: list('ScenesNode', times(20, scene)),
    transitions: {
      schemaVersion: 2,
      nodeType: 'TransitionsNode',
      transitions: [],
      connections: [],
    },
  };
}

/** The whole program with 1,000 items in 20 scenes, for as long as `use` takes. */
export async function withLargeCollection<T>(
  use: (parts: { studio: RunningStudio; preview: Preview; display: PrivateDisplay }) => Promise<T>,
): Promise<T> {
  const folder = mkdtempSync(join(tmpdir(), 'tarvo-run-'));
  const collections = join(folder, 'tarvo-client/SceneCollections');
  mkdirSync(collections, { recursive: true });
  writeFileSync(join(collections, 'large.json'), JSON.stringify(createCollection()));
  const display = await startDisplay();
  const studio = new RunningStudio({ folder, environment: display.environment });
  try {
    const preview = await Preview.find(studio);
    await preview.shows(900, 900, [255, 0, 0]);
    return await use({ studio, preview, display });
  } finally {
    await studio.closeAndRemoveData();
    await display.stop();
  }
}
