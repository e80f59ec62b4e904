import type { InputState, Settings } from 'engine/protocol';
import { listScreens } from 'util/desktop/screens';
import { XServer } from 'util/desktop/x-server';
import { Bitmap } from '../compositor/bitmap';
import type { UsedDevice } from '../devices/live-devices';
import type { Use } from '../pictures/uses';
import { toText } from '../settings';
import type { PictureSource, SourceTools } from './source';

/** A screen, a window, or the placeholder for a game that isn't captured. */
export class CaptureSource implements PictureSource {
  private target = '';
  private withCursor = true;
  private placeholderOf = '';
  private placeholder: Bitmap | null = null;
  private device: UsedDevice | null = null;
  private isCaptured = false;
  private use: Use = 'hidden';

  constructor(
    private readonly tools: SourceTools,
    state: InputState,
  ) {
    this.update(state);
  }

  update({ settings, type }: InputState) {
    const target = type === 'screen_capture' ? toText(settings.capture_source_list) : '';
    const withCursor = settings.capture_cursor !== false;
    if (target !== this.target || withCursor !== this.withCursor) {
      this.release();
      this.target = target;
      this.withCursor = withCursor;
    }
    this.setUse(this.use);
    this.updatePlaceholder(settings);
  }

  setUse(use: Use) {
    this.use = use;
    if (use === 'hidden') this.release();
    else this.capture();
  }

  picture() {
    return this.device?.picture() ?? this.placeholder;
  }

  close() {
    this.release();
    this.placeholderOf = 'nothing any more';
    this.placeholder?.release();
    this.placeholder = null;
  }

  private release() {
    this.device?.release();
    this.device = null;
    this.isCaptured = false;
  }

  private capture() {
    const { target, withCursor, tools } = this;
    const display = process.env.DISPLAY;
    const isKnown = screenOf(target) !== null || windowOf(target) !== null;
    if (this.device || !display || !isKnown) return;
    this.device = tools.devices.use(
      `capture ${target} ${withCursor}`,
      () => captureInput(display, target, withCursor),
      {
        onSize: (width, height) => {
          this.isCaptured = true;
          tools.setSize(width, height);
        },
        onFailure: reason => {
          tools.warn(`${target} can't be captured: ${reason}`);
          this.isCaptured = false;
          this.reportPlaceholder();
        },
      },
    );
  }

  private async updatePlaceholder(settings: Settings) {
    const text = (name: string) => toText(settings[name]);
    const own = settings.user_placeholder_use === true ? text('user_placeholder_image') : '';
    const isWindow = windowOf(this.target) !== null;
    const picture = own || text(isWindow ? 'window_placeholder_image' : 'auto_placeholder_image');
    const message = own
      ? ''
      : text(isWindow ? 'window_placeholder_waiting_message' : 'auto_placeholder_message');
    const placeholderOf = `${picture}\n${message}`;
    if (placeholderOf === this.placeholderOf) return;
    this.placeholderOf = placeholderOf;
    const { width, height, pixels } = await this.tools.drawing.drawPlaceholder(picture, message);
    if (placeholderOf !== this.placeholderOf) return;
    this.placeholder?.release();
    this.placeholder = Bitmap.from(this.tools.compositor.memory, width, height, pixels);
    this.placeholder.opaque = true;
    this.reportPlaceholder();
  }

  private reportPlaceholder() {
    if (this.isCaptured || !this.placeholder) return;
    this.tools.setSize(this.placeholder.width, this.placeholder.height);
  }
}

/** "monitor:0" is the first screen. */
function screenOf(target: string): number | null {
  const index = /^monitor:(\d+)$/.exec(target)?.[1];
  return index === undefined ? null : Number(index);
}

/** A number of the window system, by itself or as "window:NUMBER:0". */
function windowOf(target: string): string | null {
  return /^(?:window:)?(0x[0-9a-f]+|\d+)(?::\d+)?$/i.exec(target)?.[1] ?? null;
}

async function captureInput(
  display: string,
  target: string,
  withCursor: boolean,
): Promise<string[] | null> {
  const common = ['-f', 'x11grab', '-framerate', '30', '-draw_mouse', withCursor ? '1' : '0'];
  const window = windowOf(target);
  if (window) return [...common, '-window_id', window, '-i', display];
  const server = await XServer.connect(display, () => {});
  const screen = (await listScreens(server))[screenOf(target) ?? 0];
  server.client.close();
  if (!screen) return null;
  const { x, y, width, height } = screen;
  return [...common, '-video_size', `${width}x${height}`, '-i', `${display}+${x},${y}`];
}
