import { readFile } from 'node:fs/promises';
import type { Size } from 'util/cover-box';
import type { Crop } from 'util/scalable-rectangle';

export interface Layer {
  name: string;
  /** The fractions of the canvas that lie beside the layer. */
  position: Crop;
  plugin?: { id: string };
}

export interface PluginSettings {
  /** Of a compositor, by the ids of its inputs. */
  layers?: Record<string, Layer>;
  media?: { type: string; filePath: string };
  font?: { family?: string; size?: number };
  text?: string;
  outputSize?: Size;
  /** From 0 to 1. */
  color?: { r?: number; g?: number; b?: number; a?: number };
  url?: string;
}

export interface GraphNode {
  id: string;
  pluginId: string;
  inputs?: string[];
  pluginSettings?: PluginSettings;
}

interface Layout {
  displayName: string;
  collections?: { name: string }[];
  /** The id of the node that composes it. */
  videoOutput: string;
}

/** What we read of the layouts of Twitch Studio. */
export interface LayoutsFile {
  graphics?: { canvasWidth: number; canvasHeight: number };
  layoutSettings: { layouts: Layout[] };
  graph: { nodes: GraphNode[] };
}

export async function readLayoutsFile(path: string): Promise<LayoutsFile> {
  const file = JSON.parse((await readFile(path, 'utf8')).trim());
  const lists = [file?.layoutSettings?.layouts, file?.graph?.nodes];
  if (!lists.every(Array.isArray)) throw new Error('The file holds no layouts');
  return file;
}
