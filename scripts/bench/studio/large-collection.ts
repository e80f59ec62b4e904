/*
 * Runs the studio on scene collections that are written to disk beforehand. The small builders
 * make the JSON of sources, scenes and nodes. `withCollections` puts such texts into a temporary
 * folder, starts a display and a studio on it, and lends both to a callback. `withLargeCollection`
 * does this with a generated collection and waits for its picture first.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type PrivateDisplay, startDisplay } from 'test/helpers/display';
import { Preview } from 'test/helpers/preview';
import { RunningStudio } from 'test/helpers/studio';

/**
 * Usable until the callback's promise settles; after that the studio and the display are closed.
 */
interface StudioParts {
  studio: RunningStudio;
  preview: Preview;
  display: PrivateDisplay;
}

/**
 * A fractional length is cut: 2.5 makes two entries, for 0 and 1.
 */
export const times = <T>(length: number, make: (index: number) => T) =>
  Array.from({ length }, (_, index) => make(index));

export const list = (nodeType: string, items: object[]) => ({ schemaVersion: 1, nodeType, items });

export const colourSource = (id: string, settings: object) => ({
  id,
  name: id,
  type: 'color_source',
  settings,
});

/** The text of its file. */
export const describeCollection = (sources: object[], scenes: object[], more: object = {}) =>
  JSON.stringify({
    schemaVersion: 4,
    nodeType: 'RootNode',
    sources: list('SourcesNode', sources),
    scenes: list('ScenesNode', scenes),
    transitions: {
      schemaVersion: 2,
      nodeType: 'TransitionsNode',
      transitions: [],
      connections: [],
    },
    ...more,
  });

/** Each scene has a background, red or blue by turns, and 49 small items of ten sources on it. */
function describeScenes() {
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
  // Colours are written as alpha, blue, green, red, so 0xff0000ff is opaque red.
  const sources = [
    colourSource('red', { color: 0xff0000ff }),
    colourSource('blue', { color: 0xffff0000 }),
    ...times(10, index => colourSource(`small ${index}`, { width: 20, height: 20 })),
  ];
  return describeCollection(sources, times(20, scene));
}

/** The whole program with these collections, by their ids, for as long as `use` takes. The first one is open. */
export async function withCollections<T>(
  collections: Record<string, string>,
  use: (parts: StudioParts) => Promise<T>,
): Promise<T> {
  const folder = mkdtempSync(join(tmpdir(), 'tarvo-run-'));
  const files = join(folder, 'tarvo-client/SceneCollections');
  mkdirSync(files, { recursive: true });
  // Keys keep the order they were added in, except that whole numbers come first: with `b` and
  // then `7`, the open one would be `7`.
  const [activeId] = Object.keys(collections);
  const entries = Object.keys(collections).map(id => ({ id, name: id }));
  writeFileSync(join(files, 'manifest.json'), JSON.stringify({ activeId, collections: entries }));
  // An id is also the name of its file, so it must be valid as one.
  for (const [id, text] of Object.entries(collections)) {
    writeFileSync(join(files, `${id}.json`), text);
  }
  const display = await startDisplay();
  const studio = new RunningStudio({ folder, environment: display.environment });
  try {
    // The `await` matters: without it the cleanup below would begin while `use` is still working.
    return await use({ studio, preview: await Preview.find(studio), display });
  } finally {
    // The studio goes first, as it still draws on the display.
    await studio.closeAndRemoveData();
    await display.stop();
  }
}

/** With 1,000 items in 20 scenes. */
export const withLargeCollection = <T>(use: (parts: StudioParts) => Promise<T>) =>
  withCollections({ large: describeScenes() }, async parts => {
    // The small items end above row 420, so this point shows the background alone, which is red in
    // scenes of even number such as `scene 0`.
    await parts.preview.shows(900, 900, [255, 0, 0]);
    return use(parts);
  });
