import type { Bitmap } from '../compositor/bitmap';
import type { Compositor } from '../compositor/compositor';
import { planarLength } from '../compositor/planar-length';
import { frameHeader, type MediaStreams, type OpenStream } from '../media/media-streams';
import { PicturePlaces } from '../media/picture-places';

/** What a camera shows now: always the newest picture, never a queue of old ones. */
export class LivePicture {
  private readonly stream: OpenStream;
  private places: PicturePlaces | null = null;
  private bitmap: Bitmap | null = null;
  private newest: number | null = null;
  private hasPicture = false;
  private isClosed = false;

  constructor(
    private readonly compositor: Compositor,
    media: MediaStreams,
    input: string[],
    private readonly onSize: (width: number, height: number) => void,
    onEnd: (reason: string) => void,
  ) {
    const colours = 'scale=out_color_matrix=bt709:out_range=tv';
    const command = [
      ...['-v', 'error', '-nostdin', '-fflags', 'nobuffer', ...input],
      ...['-map', '0:v:0', '-vf', colours, '-pix_fmt', 'yuv420p'],
      // This form says how large the pictures are: nobody has to ask the device beforehand.
      ...['-fps_mode', 'passthrough', '-f', 'yuv4mpegpipe', 'pipe:1'],
    ];
    this.stream = media.open(
      { command, pictureLength: null },
      {
        onSize: (width, height) => this.begin(width, height),
        onFrame: address => {
          if (this.newest !== null) this.places!.giveBack(this.newest);
          this.newest = address;
        },
        onEnd: complaint => {
          if (!this.isClosed) onEnd(complaint || 'It has ended');
        },
        onClosed: () => this.places?.release(),
      },
    );
  }

  picture(): Bitmap | null {
    if (this.newest !== null && this.bitmap) {
      this.compositor.unfold(this.newest + frameHeader, this.bitmap);
      this.places!.giveBack(this.newest);
      this.newest = null;
      this.hasPicture = true;
    }
    return this.hasPicture ? this.bitmap : null;
  }

  close() {
    this.isClosed = true;
    this.stream.close();
    this.bitmap?.release();
    this.bitmap = null;
  }

  private begin(width: number, height: number) {
    if (this.isClosed) return;
    this.bitmap = this.compositor.createBitmap(width, height);
    const length = frameHeader + planarLength(width, height);
    this.places = new PicturePlaces(this.compositor.memory, this.stream, length);
    this.places.want(3);
    this.onSize(width, height);
  }
}
