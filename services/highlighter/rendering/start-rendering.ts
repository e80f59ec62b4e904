import { $t } from 'services/i18n/translator';
import { logFeatureError } from 'shell/client/error-reports';
import { HighlighterError, toUserMessage } from './errors';
import { EExportStep, type ExportOptions } from './export-options';
import { planReel } from './plan';
import type { RenderingClip } from './rendering-clip';
import { renderInProcess } from './rendering-process';

/** What the rendering reads of the export's record. */
interface ExportRecord {
  file: string;
  previewFile: string;
  cancelRequested: boolean;
  resolution: number;
  fps: number;
  preset: string;
}

/** What it writes there. */
export interface ExportPatch {
  totalFrames?: number;
  step?: EExportStep;
  error?: string;
  exporting?: boolean;
  exported?: boolean;
}

export interface RenderingConfig {
  /** In playing order, each reset with the `exportOptions`. */
  renderingClips: RenderingClip[];
  isPreview: boolean;
  /** The live record: a cancel is seen there. */
  readonly exportInfo: ExportRecord;
  exportOptions: ExportOptions;
  /** The volume goes from 0 to 100. */
  audioInfo: { musicEnabled: boolean; musicPath: string; musicVolume: number };
  /** Seconds; 0 for "None". */
  transitionDuration: number;
  transition: { type: string; duration: number };
  useAiHighlighter: boolean;
  streamId?: string;
}

function plan({ renderingClips, transition, transitionDuration, exportOptions }: RenderingConfig) {
  const clips = renderingClips.map(({ sourcePath, frameSource, hasAudio }) => {
    if (!frameSource) throw new Error(`${sourcePath} was not prepared`);
    const { duration, startTrim, endTrim, colourMatrix, nFrames: frames } = frameSource;
    return { sourcePath, duration, startTrim, endTrim, colourMatrix, frames, hasAudio: !!hasAudio };
  });
  return planReel(clips, { type: transition.type, frames: transitionDuration * exportOptions.fps });
}

/** Renders the clips into one video. It never rejects: how it went is in the export's record. */
export async function startRendering(
  config: RenderingConfig,
  onFrame: (framesWritten: number) => void,
  setExportInfo: (patch: ExportPatch) => void,
  recordEvent: (name: 'AIHighlighter' | 'Highlighter', value: Record<string, unknown>) => void,
): Promise<void> {
  const { isPreview, exportOptions, streamId } = config;
  const { file, previewFile, resolution, fps, preset } = config.exportInfo;
  const { musicEnabled, musicPath, musicVolume } = config.audioInfo;
  const { type: transition, duration: transitionDuration } = config.transition;
  const eventName = config.useAiHighlighter ? 'AIHighlighter' : 'Highlighter';
  let isWritten = false;
  try {
    const { clips, totalFrames } = plan(config);
    setExportInfo({ totalFrames });
    if (totalFrames === 0) {
      setExportInfo({ error: $t('Please select at least one clip to export a video') });
      return;
    }
    const volume = 10 ** (musicVolume / 100 - 1);
    isWritten = await renderInProcess({
      clips,
      totalFrames,
      options: exportOptions,
      music: musicEnabled && musicPath ? { path: musicPath, volume } : null,
      target: isPreview ? previewFile : file,
      isCancelled: () => config.exportInfo.cancelRequested,
      onSoundDone: () => setExportInfo({ step: EExportStep.FrameRender }),
      onProgress: onFrame,
    });
    if (!isWritten) return;
    recordEvent(eventName, {
      type: 'ExportComplete',
      numClips: clips.length,
      totalClips: config.renderingClips.length,
      duration: totalFrames / exportOptions.fps,
      ...{ transition, transitionDuration, resolution, fps, preset, isPreview, streamId },
    });
  } catch (error) {
    logFeatureError('highlighter', 'Highlighter export error', error);
    setExportInfo({ error: toUserMessage(error) });
    const kind = error instanceof HighlighterError ? error.name : 'Unknown';
    recordEvent(eventName, { type: 'ExportError', error: kind });
  } finally {
    setExportInfo({ exporting: false, exported: isWritten && !isPreview });
  }
}
