import { join } from 'node:path';
import { probeClip } from '../video-info';
import type { ExportOptions } from './export-options';
import { RenderingClip } from './rendering-clip';
import { type ExportPatch, startRendering } from './start-rendering';

/** For `TARVO_RENDERING_ENTRY`. */
export const renderingEntry = join(import.meta.dirname, '../../../dist/rendering/main.js');

export interface Reel {
  /** Paths, or paths with their trims. */
  clips: (string | [path: string, startTrim: number, endTrim: number])[];
  file: string;
  options: ExportOptions;
  transition?: { type: string; duration: number };
  music?: string;
}

/** Starts an export as the service does. The record follows it, and takes a cancel. */
export async function startExport(reel: Reel) {
  const { file, options, transition = { type: 'fade', duration: 1 }, music = '' } = reel;
  const probes = new Map<string, ReturnType<typeof probeClip>>();
  const renderingClips = await Promise.all(
    reel.clips.map(async entry => {
      const [path, startTrim, endTrim] = typeof entry === 'string' ? [entry, 0, 0] : entry;
      if (!probes.has(path)) probes.set(path, probeClip(path));
      const clip = new RenderingClip(path);
      Object.assign(clip, await probes.get(path), { startTrim, endTrim });
      await clip.reset(options);
      return clip;
    }),
  );
  const { fps, preset, height: resolution } = options;
  const patches: ExportPatch = { exporting: true };
  const record = {
    ...{ file, previewFile: '', cancelRequested: false, resolution, fps, preset },
    ...{ ...patches, currentFrame: 0 },
  };
  const events: Record<string, unknown>[] = [];
  const ended = startRendering(
    {
      ...{ renderingClips, exportInfo: record, exportOptions: options, transition },
      audioInfo: { musicEnabled: !!music, musicPath: music, musicVolume: 50 },
      ...{ transitionDuration: transition.duration, isPreview: false, useAiHighlighter: false },
    },
    currentFrame => Object.assign(record, { currentFrame }),
    patch => Object.assign(record, patch),
    (_, event) => events.push(event),
  ).then(() => record);
  return { record, events, ended };
}

export async function exportReel(reel: Reel) {
  const record = await (await startExport(reel)).ended;
  if (!record.exported) throw new Error(`The export failed: ${record.error}`);
  return record;
}
