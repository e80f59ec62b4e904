import { followScreens } from 'util/desktop/screens';
import { XServer } from 'util/desktop/x-server';
import type { FrameTimes } from '../pictures/clock';
import { type Grabbed, Grabber } from './grabber';
import type { PictureFile } from './picture-file';
import { PictureStream } from './picture-stream';
import type { ScreenCast } from './screen-casts';
import type { ScreenChoice } from './screen-choice';

const firstPictureMs = 10_000;
/** Some desktops send nothing as long as nothing moves, also to those who have just connected. */
const stillMs = 500;

/** Of the fastest canvas, in whole pictures a second. */
function rateOf(frames: FrameTimes) {
  const first = frames.nextAfter(0);
  return Math.round(1000 / (frames.nextAfter(first) - first));
}

/** Gets what the user has chosen at the desktop, which sends a picture after each change. */
export class PortalGrabber extends Grabber {
  override hasChanged = false;
  override tellsChanges = true;
  readonly isThere = true;
  private stream: PictureStream | null = null;
  private failure: string | null = null;
  private latest: PictureFile | null = null;
  /** The last two, which may still be read. */
  private grabbed: (PictureFile | null)[] = [];
  private xServer: XServer | null = null;
  private isClosed = false;

  private constructor(
    private readonly choice: ScreenChoice,
    private readonly frames: FrameTimes,
    private cast: ScreenCast,
  ) {
    super();
  }

  static async open(choice: ScreenChoice, frames: FrameTimes, withCursor: boolean) {
    const grabber = new PortalGrabber(choice, frames, await choice.open(withCursor));
    grabber.play();
    void grabber.watchScreens();
    await grabber.change(firstPictureMs);
    const isConnected = grabber.hasChanged;
    if (isConnected && !grabber.latest && !grabber.failure) {
      grabber.hasChanged = false;
      await grabber.change(choice.hasPicture ? stillMs : firstPictureMs);
    }
    if (grabber.latest) choice.takePicture()?.close();
    else if (isConnected && !grabber.failure && choice.hasPicture)
      grabber.latest = choice.takePicture();
    if (grabber.latest) return grabber;
    grabber.close();
    throw new Error(grabber.failure ?? 'No picture has come');
  }

  async grab(withCursor: boolean): Promise<Grabbed | null> {
    if (this.cast.end || this.failure) throw new Error(this.failure ?? 'It was ended');
    // Once the desktop has given it anew: until then the pictures go on as they are.
    if (withCursor !== this.cast.withCursor)
      this.choice.open(withCursor).then(
        cast => this.take(cast),
        () => {},
      );
    else if (this.stream?.rate !== rateOf(this.frames)) this.play();
    this.hasChanged = false;
    const { latest } = this;
    this.keep(latest, [latest, this.grabbed[0]]);
    if (!latest) return null;
    const { width, height } = latest;
    return { width, height, copyTo: target => latest.copyTo(target) };
  }

  /** It is part of the pictures. */
  async hasCursorMoved() {
    return false;
  }

  close() {
    this.isClosed = true;
    this.stream?.close();
    this.xServer?.client.terminate();
    const { latest } = this;
    this.keep(latest, []);
    if (latest) this.choice.leavePicture(latest);
  }

  private take(cast: ScreenCast) {
    if (cast === this.cast) return;
    this.cast = cast;
    this.play();
  }

  /** The last picture stays until there is a new one. */
  private play() {
    if (this.isClosed) return;
    this.stream?.close();
    const { choice, cast, frames } = this;
    this.stream = new PictureStream(cast.node, rateOf(frames), choice.pictureFolder, {
      onConnected: () => this.noteChange(),
      onPicture: picture => {
        this.keep(picture, this.grabbed);
        this.noteChange();
      },
      onStale: () => this.play(),
      onEnd: reason => {
        this.failure = reason;
        this.noteChange();
      },
    });
  }

  /** A picture that was turned by 90 degrees is as long as before, so only the X server tells. */
  private async watchScreens() {
    const display = process.env.DISPLAY;
    const server = display && (await XServer.connect(display, () => {}).catch(() => null));
    if (!server) return;
    this.xServer = server;
    if (this.isClosed) return server.client.terminate();
    let isFirst = true;
    await followScreens(server, () => {
      if (!isFirst) this.play();
      isFirst = false;
    }).catch(() => {});
  }

  private keep(latest: PictureFile | null, grabbed: (PictureFile | null)[]) {
    const before = new Set([this.latest, ...this.grabbed]);
    this.latest = latest;
    this.grabbed = grabbed;
    for (const picture of before)
      if (picture !== latest && !grabbed.includes(picture)) picture?.close();
  }
}
