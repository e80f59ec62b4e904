import { availableParallelism } from 'node:os';
import { basename } from 'node:path';
import { $t } from 'services/i18n';
import { logFeatureError } from 'shell/client/error-reports';
import { fileExists } from 'util/ask-disk';
import { pmap } from 'util/pmap';
import { throttle } from 'util/time';
import type { ClipLoader } from './clip-loader';
import { EExportStep, EOrientation, type ExportOptions, type HighlighterClip } from './models';
import { RenderingClip } from './rendering/rendering-clip';
import { HighlighterPart } from './service-part';
import { getVideoDuration } from './video-info';

const progressInterval = 100;

/** Its message is for the user. */
class Refusal extends Error {}

/** Chooses the clips and the settings of a reel, and has it rendered. */
export class ReelExport extends HighlighterPart {
  constructor(private loader: ClipLoader) {
    super();
  }

  readonly setCurrentFrame = throttle(progressInterval, (currentFrame: number) => {
    if (!this.views.exportInfo.exported) this.highlighter.SET_EXPORT_INFO({ currentFrame });
  });

  /** Fulfilled when the rendering has begun, or won't. The export's record tells the rest. */
  async start(isPreview: boolean, streamId: string | undefined, orientation: EOrientation) {
    const { highlighter } = this;
    const expected = this.views.getClips(streamId).filter(clip => clip.enabled && !clip.deleted);
    highlighter.resetRenderingClips();
    await highlighter.loadClips(streamId);
    if (highlighter.hasUnloadedClips(streamId)) {
      return console.warn('Highlighter: no export while clips are loading');
    }
    if (this.views.exportInfo.exporting) {
      return console.warn('Highlighter: no export while another one runs');
    }
    highlighter.SET_EXPORT_INFO({
      exporting: true,
      exported: false,
      outdated: false,
      currentFrame: 0,
      step: EExportStep.AudioMix,
      cancelRequested: false,
      error: null,
    });
    try {
      await this.render(expected, isPreview, streamId, orientation);
    } catch (failure) {
      const isRefusal = failure instanceof Refusal;
      if (!isRefusal) logFeatureError('highlighter', 'Highlighter export error', failure);
      const error = isRefusal ? failure.message : $t('An error occurred while exporting the video');
      highlighter.SET_EXPORT_INFO({ exporting: false, error });
    }
  }

  async chooseClips(streamId: string | undefined, orientation: EOrientation) {
    const positionOf = (clip: HighlighterClip) =>
      streamId ? (clip.streamInfo?.[streamId]?.orderPosition ?? 0) : clip.globalOrderPosition;
    const found = await this.highlighter.getClips(this.views.clips, streamId);
    const clips = found
      .filter(clip => clip.enabled)
      .sort((one, other) => positionOf(one) - positionOf(other))
      .map(({ path, startTrim, endTrim }) =>
        Object.assign(this.loader.renderingClipOf(path), { startTrim, endTrim }),
      );
    if (orientation === EOrientation.VERTICAL) return clips;
    const { intro, outro } = this.views.video;
    return [...(await openBookend(intro.path)), ...clips, ...(await openBookend(outro.path))];
  }

  async chooseOptions(clips: RenderingClip[], isPreview: boolean, orientation: EOrientation) {
    const { resolution, fps, preset } = this.views.exportInfo;
    const size = resolution === 720 ? { width: 1280, height: 720 } : { width: 1920, height: 1080 };
    const options: ExportOptions = isPreview
      ? { width: 320, height: 180, fps: 30, preset: 'ultrafast' }
      : { ...size, fps, preset };
    if (orientation === EOrientation.VERTICAL) {
      const { addVerticalFilterToExportOptions } = await import('./rendering/vertical-export');
      await addVerticalFilterToExportOptions(this.views.clips, clips, options);
    }
    return options;
  }

  private async render(
    expected: HighlighterClip[],
    isPreview: boolean,
    streamId: string | undefined,
    shape: EOrientation,
  ) {
    const { highlighter } = this;
    const chosen = await this.chooseClips(streamId, shape);
    // The upright framing measures the first clip, so it waits until that is known to be readable.
    const wide = await this.chooseOptions(chosen, isPreview, EOrientation.HORIZONTAL);
    const renderingClips = await this.keepReadable(chosen, wide);
    // The intro can be the file of a clip, but is no clip of the library.
    const clips = renderingClips
      .filter(clip => highlighter.renderingClips.get(clip.sourcePath) === clip)
      .flatMap(clip => this.views.clipsDictionary[clip.sourcePath] ?? []);
    highlighter.SET_EXPORT_INFO({ clips });
    const kept = new Set(clips.map(({ path }) => path));
    this.loader.nameUnreadable(expected.flatMap(({ path }) => (kept.has(path) ? [] : path)));
    if (renderingClips.length === 0) {
      throw new Refusal($t('Please select at least one clip to export a video'));
    }
    // Else the sound of all clips would be read first.
    const { musicEnabled, musicPath } = this.views.audio;
    if (musicEnabled && musicPath && !(await isPlayable(musicPath))) throw refuseFile(musicPath);
    const exportOptions = await this.chooseOptions(renderingClips, isPreview, shape);
    const { startRendering } = await import('./rendering/start-rendering');
    const { exportInfo, audio, transition, transitionDuration, useAiHighlighter } = this.views;
    void startRendering(
      {
        isPreview,
        renderingClips,
        exportInfo,
        exportOptions,
        audioInfo: audio,
        transition,
        transitionDuration,
        useAiHighlighter,
        streamId,
      },
      this.setCurrentFrame,
      patch => highlighter.SET_EXPORT_INFO(patch),
      (name, value) => this.usage.recordAnalyticsEvent(name, value),
    );
  }

  private async keepReadable(clips: RenderingClip[], options: ExportOptions) {
    const prepare = async (clip: RenderingClip) => {
      const path = clip.sourcePath;
      const isProbed = await clip.reset(options).then(
        () => true,
        error => console.warn(`The clip ${path} can't be read:`, error),
      );
      const deleted = clip.deleted || !isProbed;
      if (deleted !== this.views.clipsDictionary[path]?.deleted) {
        this.highlighter.UPDATE_CLIP({ path, deleted });
      }
      return deleted ? [] : [clip];
    };
    return (await pmap(clips, prepare, { concurrency: availableParallelism() })).flat();
  }
}

/** The intro or the outro, where there is one. */
async function openBookend(path: string) {
  if (!path) return [];
  const clip = Object.assign(new RenderingClip(path), { startTrim: 0, endTrim: 0 });
  const failure = await clip.init().catch(error => error);
  if (!failure && !clip.deleted) return [clip];
  console.warn(`The video ${path} can't be read:`, failure);
  throw refuseFile(path);
}

const isPlayable = async (path: string) =>
  (await fileExists(path)) &&
  getVideoDuration(path).then(
    () => true,
    () => false,
  );

const refuseFile = (path: string) =>
  new Refusal($t('An error occurred while reading %{file}', { file: basename(path) }));
