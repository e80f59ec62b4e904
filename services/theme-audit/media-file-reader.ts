import { FFPROBE_EXE } from 'services/highlighter/constants';
import { askProgram } from 'util/ask-program';

const patienceMs = 30_000;

/** As the probe prints them. */
interface MediaFileInfo {
  width: number;
  height: number;
  /** A fraction, such as "30000/1001". */
  fps: string;
  duration?: string;
}

export class MediaFileReader {
  constructor(private readonly filePath: string) {}

  /** Rejects for a file without a picture. */
  async readInfo(): Promise<MediaFileInfo> {
    const entries = 'stream=width,height,r_frame_rate : format=duration';
    const show = ['-select_streams', 'v:0', '-show_entries', entries, '-of', 'json'];
    const answer = await askProgram(
      FFPROBE_EXE,
      // A bare name could be taken for an option or an address.
      ['-v', 'error', ...show, `file:${this.filePath}`],
      { patienceMs },
    );
    const { streams, format } = JSON.parse(answer.toString());
    if (!streams?.length) throw new Error(`${this.filePath} has no picture`);
    const [{ width, height, r_frame_rate }] = streams;
    return { width, height, fps: r_frame_rate, duration: format.duration };
  }
}
