import type { Input } from 'obs-api';
import { getCaptureTypes } from 'services/hardware/capture-types';
import { chooseCamera, listChoices } from 'services/hardware/choose-camera';
import { getOS, OS } from 'services/utils/operating-system';
import { coverBox, type Size } from 'util/cover-box';
import { ScalableRectangle } from 'util/scalable-rectangle';
import { type ContentContext, ContentNode } from './content-node';

interface Resolution extends Size {
  /** For the input's setting. */
  value: unknown;
}

const isMac = () => getOS() === OS.Mac;
const getResolutionSetting = () => (isMac() ? 'preset' : 'resolution');

function parseResolution(text: unknown, value = text): Resolution[] {
  const [, width, height] = /(\d+)x(\d+)/.exec(String(text)) ?? [];
  return width ? [{ width: Number(width), height: Number(height), value }] : [];
}

const listResolutions = (input: Input) =>
  listChoices(input, getResolutionSetting()).flatMap(({ name, value }) =>
    parseResolution(isMac() ? name : value, value),
  );

/** The smallest that is wider than the target, of those that need no crop at the top where there are any. */
function chooseResolution(offered: Resolution[], target: Size): Resolution | undefined {
  const aspectOf = ({ width, height }: Size) => width / height;
  const aspects = [...new Set(offered.map(aspectOf))];
  // The target was stored as fractions, and is a last digit away from the shape it had.
  const wideEnough = aspects.filter(aspect => aspect >= aspectOf(target) - 1e-9);
  const sorted = (wideEnough.length > 0 ? wideEnough : aspects)
    .flatMap(aspect => offered.filter(resolution => aspectOf(resolution) === aspect))
    .sort((one, other) => one.width - other.width);
  return sorted.find(({ width }) => width > target.width) ?? sorted.at(-1);
}

function findCurrentResolution(input: Input): Resolution | undefined {
  const chosen = input.settings[getResolutionSetting()];
  const current = isMac()
    ? listResolutions(input).find(({ value }) => value === chosen)
    : parseResolution(chosen).at(0);
  if (!current) console.log('No resolution string found.  Performing initial setup instead.');
  return current;
}

function setUpCamera(input: Input, target: Size): Resolution | undefined {
  const device = chooseCamera(input);
  if (!device) return undefined;
  input.update(isMac() ? { device, use_preset: true } : { video_device_id: device, res_type: 1 });
  const resolution = chooseResolution(listResolutions(input), target);
  if (resolution) input.update({ [getResolutionSetting()]: resolution.value });
  return resolution;
}

/** The place of a webcam, as fractions of the canvas. The user's own one is cut to fill it. */
export class WebcamNode extends ContentNode<Size> {
  readonly sourceType = getCaptureTypes().camera;

  async save({ sceneItem }: ContentContext) {
    const { baseWidth, baseHeight } = this.videoSettingsService;
    const rectangle = new ScalableRectangle(sceneItem.rectangle);
    this.data = {
      width: rectangle.scaledWidth / baseWidth,
      height: rectangle.scaledHeight / baseHeight,
    };
  }

  async load({ sceneItem, existing }: ContentContext) {
    const { baseWidth, baseHeight } = this.videoSettingsService;
    // A mirrored webcam has a negative size.
    const { width, height } = this.data;
    const target = { width: Math.abs(width) * baseWidth, height: Math.abs(height) * baseHeight };
    const input = sceneItem.getObsInput();
    const resolution = (existing && findCurrentResolution(input)) || setUpCamera(input, target);
    // One that showed nothing at the save has no size, and keeps its scale.
    if (!resolution || !(target.width * target.height > 0)) return;
    const { scale, crop } = coverBox(resolution, target);
    sceneItem.setTransform({
      crop,
      scale: { x: scale * Math.sign(width), y: scale * Math.sign(height) },
    });
  }
}
