import type { Settings } from 'engine/protocol';
import { startPatience } from 'util/patience';
import type { Compositor } from '../compositor/compositor';
import { mediaInput } from '../media/media-input';
import type { MediaStreams } from '../media/media-streams';
import { Movie } from '../media/movie';
import type { EngineTime, SoundSink } from '../parts';
import { toNumber, toText } from '../setting-values';
import type { Film } from './transition-layers';
import type { Run } from './transition-runs';

/** For a file on a disk that sleeps, or on a share that is away: the old scene stays on air meanwhile. */
const longestOpeningMs = 5000;

/** A film that covers the change of scenes. The run lasts as long as the film. */
export class StingerRun implements Run {
  private movie: Movie | null = null;
  private sink: SoundSink | null = null;
  private seconds = 0;
  private hasEnded = false;
  private hasChanged = false;
  private readonly patience = startPatience(longestOpeningMs, () => {
    if (!this.movie?.position) this.end('It was not open in time');
  });

  constructor(
    private readonly compositor: Compositor,
    private readonly media: MediaStreams,
    private readonly settings: Settings,
    private readonly openSound: () => SoundSink,
    private readonly warn: (message: string) => void,
  ) {
    this.play(toText(settings.path));
  }

  progress() {
    if (this.hasEnded) return 1;
    // The last moment belongs to the end of the film, not to its clock.
    return this.movie && this.seconds > 0 ? Math.min(0.999, this.movie.position / this.seconds) : 0;
  }

  get isPastChange(): boolean {
    // 0 is the default, and would change the scenes before the film covers them.
    const changeMs =
      toNumber(this.settings.transition_point, 0, 120_000, 0) || (this.seconds * 1000) / 2;
    // A film that was held up goes on from an earlier moment. The old scene doesn't come back with it.
    this.hasChanged ||= (this.movie?.position ?? 0) * 1000 >= changeMs && this.seconds > 0;
    return this.hasChanged;
  }

  film(time: EngineTime): Film {
    return { picture: this.movie?.picture(time) ?? null, isPastChange: this.isPastChange };
  }

  close() {
    this.hasEnded = true;
    this.patience.end();
    this.movie?.close();
    this.movie = null;
    this.sink?.close();
    this.sink = null;
  }

  private end(error: string | null) {
    if (this.hasEnded) return;
    this.hasEnded = true;
    if (error) this.warn(`${toText(this.settings.path)} can't be played: ${error}`);
  }

  private async play(file: string) {
    const input = mediaInput({ file })!;
    try {
      const info = await this.media.probe(input);
      if (this.hasEnded) return;
      this.seconds = info.seconds ?? 0;
      if (info.hasSound) this.sink = this.openSound();
      const options = { input, info, loops: false, speed: 1, from: 0, deinterlace: null };
      this.movie = new Movie(this.compositor, this.media, options, this.sink, error =>
        this.end(error),
      );
    } catch (error) {
      this.end((error as Error).message);
    }
  }
}
