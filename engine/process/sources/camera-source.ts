import type { InputState } from 'engine/protocol';
import type { UsedDevice } from '../devices/live-devices';
import { toText } from '../setting-values';
import type { Use } from '../uses';
import type { PictureSource, SourceTools } from './source';

const customResolution = 1;

export class CameraSource implements PictureSource {
  readonly opensAhead = true;
  private id = '';
  private resolution = '';
  private device: UsedDevice | null = null;
  private use: Use = 'hidden';

  constructor(
    private readonly tools: SourceTools,
    state: InputState,
  ) {
    this.update(state);
  }

  update({ settings }: InputState) {
    const id = toText(settings.video_device_id);
    const resolution = settings.res_type === customResolution ? toText(settings.resolution) : '';
    if (id === this.id && resolution === this.resolution) return;
    this.close();
    this.id = id;
    this.resolution = resolution;
    if (!id) this.tools.setSize(0, 0);
    this.setUse(this.use);
  }

  setUse(use: Use) {
    this.use = use;
    if (use === 'hidden') this.close();
    else this.open();
  }

  picture() {
    return this.device?.picture() ?? null;
  }

  close() {
    this.device?.release();
    this.device = null;
  }

  private open() {
    if (this.device || !this.id) return;
    const { id, resolution, tools } = this;
    this.device = tools.devices.use(
      `camera ${id} ${resolution}`,
      () => tools.cameras.find(id, resolution),
      {
        onSize: (width, height) => tools.setSize(width, height),
        onFailure: reason => tools.warn(`The camera ${id} shows nothing: ${reason}`),
      },
    );
  }
}
