/*
 * Stands between the video form and the settings service. The state holds what the user is typing,
 * even when it can't be used, while `stored` reads what the canvas has. A setter first updates the
 * state, then checks it, and writes to the service only what passes. `values` joins the two for
 * the form. Sizes go to the form's own canvas, rate and scaling to the horizontal one.
 */
import type { CanvasDisplay } from 'services/video/canvas-display';
import type { VideoInfo } from 'services/video-settings/video-info';
import { Services } from 'views/services';
import { injectState, type ViewState } from 'views/store';
import { findDenominatorError, findIntegerError, findNumeratorError } from './frame-rates';
import {
  findResolutionError,
  listResolutions,
  type ResolutionKey,
  toSizePatch,
  turnsCanvas,
} from './resolutions';

/** What the list of a resolution stands on while the user types one. */
export const custom = 'custom';

const customFlags = { baseRes: 'customBaseRes', outputRes: 'customOutputRes' } as const;

interface Fields {
  /** Whether the field for a typed resolution is shown. */
  customBaseRes: boolean;
  customOutputRes: boolean;
  customBaseResValue: string;
  customOutputResValue: string;
  fpsNum: number;
  fpsDen: number;
  fpsInt: number;
}

/** The form of one canvas. What is typed stays here, and is written once a canvas can have it. */
export class VideoSettingsModule {
  /**
   * Read once for the life of the form. It is set before the constructor's body runs, which
   * matters because `readFields` needs it through `resolutions`.
   */
  private monitorResolutions = Services.WindowsService.getDisplays().map(
    ({ bounds }) => `${bounds.width}x${bounds.height}`,
  );

  state: ViewState<Fields>;

  constructor(readonly display: CanvasDisplay) {
    this.state = injectState(this.readFields());
  }

  get resolutions() {
    return listResolutions(this.display, this.stored.baseRes, this.monitorResolutions);
  }

  get values() {
    const { state, stored } = this;
    // Only the horizontal form can stand on `custom`. The vertical one shows the stored size
    // whatever the flags say.
    const show = (key: ResolutionKey) =>
      this.display === 'horizontal' && state[customFlags[key]] ? custom : stored[key];
    return {
      ...stored,
      baseRes: show('baseRes'),
      outputRes: show('outputRes'),
      customBaseRes: state.customBaseResValue,
      customOutputRes: state.customOutputResValue,
      fpsNum: state.fpsNum,
      fpsDen: state.fpsDen,
      fpsInt: state.fpsInt,
    };
  }

  selectResolution(key: ResolutionKey, value: string) {
    // The flag must be set before `setResolution` runs, which reads it to decide whether base and
    // output may change together.
    this.state.update({ [customFlags[key]]: value === custom });
    this.setResolution(key, value === custom ? '' : value);
  }

  setResolution(key: ResolutionKey, value: string) {
    const { display, state } = this;
    // Kept before the check, so that the field can show a half-typed size such as "19" without the
    // canvas being touched.
    state.update({ [`${customFlags[key]}Value`]: value });
    if (findResolutionError(value)) return;
    const isCustom = state.customBaseRes || state.customOutputRes;
    // Picking 1080x1920 from the list on a canvas of 1920x1080 and 1280x720 sets both sizes. While
    // either size is a custom one, only the size that was chosen changes.
    const setsBoth = display === 'horizontal' && !isCustom && turnsCanvas(value, this.stored);
    const patch = toSizePatch(value, setsBoth ? ['baseRes', 'outputRes'] : [key]);
    Services.VideoSettingsService.actions.setSettings(patch, display);
  }

  setScaleType(scaleType: number) {
    this.writeShared({ scaleType });
  }

  setFPSType(fpsType: number) {
    // A change of type starts again at 30 over 1, which is valid for all three types: it is among
    // the common options, it is whole, and its ratio is within range.
    this.writeRate(30, 1, { fpsType });
  }

  setCommonFPS(value: string) {
    const [fpsNum, fpsDen] = value.split('-').map(Number);
    this.writeRate(fpsNum, fpsDen);
  }

  setIntegerFPS(fpsInt: number) {
    this.state.update({ fpsInt });
    if (!findIntegerError(fpsInt)) this.writeRate(fpsInt, 1);
  }

  setFPS(key: 'fpsNum' | 'fpsDen', value: number) {
    this.state.update({ [key]: value });
    // Read after the update, so the pair includes the new value. A numerator that was refused
    // earlier is still here and is written once the denominator fits it.
    const { fpsNum, fpsDen } = this.state;
    if (findNumeratorError(fpsNum, fpsDen) || findDenominatorError(fpsNum, fpsDen)) return;
    this.writeRate(fpsNum, fpsDen);
  }

  /**
   * Asks the service at each use, so that comparisons see the latest sizes and not those from when
   * the form was opened.
   */
  private get stored() {
    return Services.VideoSettingsService.values[this.display];
  }

  private readFields(): Fields {
    const { baseRes, outputRes, fpsNum, fpsDen, fpsInt } = this.stored;
    // A stored size that its list doesn't offer opens as a custom one, with the size in the text
    // field.
    return {
      customBaseRes: !this.resolutions.baseRes.includes(baseRes),
      customOutputRes: !this.resolutions.outputRes.includes(outputRes),
      customBaseResValue: baseRes,
      customOutputResValue: outputRes,
      ...{ fpsNum, fpsDen, fpsInt },
    };
  }

  private writeRate(fpsNum: number, fpsDen: number, more?: Partial<VideoInfo>) {
    // The typed fields follow the written rate: after the common choice 60000-1001 the fraction
    // fields hold 60000 and 1001.
    this.state.update({ fpsNum, fpsDen, fpsInt: fpsNum });
    this.writeShared({ ...more, fpsNum, fpsDen });
  }

  /** The vertical canvas follows the horizontal one in rate and scaling. */
  private writeShared(patch: Partial<VideoInfo>) {
    Services.VideoSettingsService.actions.setSettings(patch, 'horizontal');
  }
}
