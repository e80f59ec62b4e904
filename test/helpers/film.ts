import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { decode } from 'fast-png';

const run = promisify(execFile);

/** What a player finds in a file. The length is in seconds. */
export async function inspectFilm(path: string) {
  const { stdout } = await run('ffprobe', [
    ...['-v', 'error', '-count_frames', '-of', 'json', '-show_format', '-show_streams'],
    `file:${path}`,
  ]);
  const { streams, format } = JSON.parse(stdout);
  const find = (type: string) =>
    streams.find((stream: { codec_type: string }) => stream.codec_type === type);
  const picture = find('video');
  const [frames, seconds] = picture.r_frame_rate.split('/').map(Number);
  return {
    codecs: [picture.codec_name, find('audio').codec_name],
    size: [picture.width, picture.height],
    rate: frames / seconds,
    frames: Number(picture.nb_read_frames),
    length: Number(format.duration),
  };
}

/** The picture at that second, as a function that gives red, green and blue of a pixel. */
export async function readPicture(path: string, second: number) {
  const { stdout } = await run(
    'ffmpeg',
    [
      ...['-v', 'error', '-ss', `${second}`, '-i', `file:${path}`, '-frames:v', '1'],
      ...['-pix_fmt', 'rgb24', '-c:v', 'png', '-f', 'image2pipe', '-'],
    ],
    { encoding: 'buffer', maxBuffer: 50e6 },
  );
  const { data, width } = decode(stdout);
  return (x: number, y: number) => [0, 1, 2].map(channel => data[(y * width + x) * 3 + channel]);
}

export async function decodeRaw(path: string, ...options: string[]) {
  const { stdout } = await run('ffmpeg', ['-v', 'error', '-i', `file:${path}`, ...options, '-'], {
    encoding: 'buffer',
    maxBuffer: 50e6,
  });
  return new Uint8Array(stdout);
}

/** The mean red, green and blue of the picture, for each tenth of a second. */
export async function readColors(path: string): Promise<number[][]> {
  const filters = 'fps=10,format=rgb24,scale=1:1:flags=area';
  const bytes = await decodeRaw(path, '-vf', filters, '-pix_fmt', 'rgb24', '-f', 'rawvideo');
  return Array.from({ length: bytes.length / 3 }, (_, at) => [...bytes.slice(at * 3, at * 3 + 3)]);
}

/** The first channel of one of its tracks, at 48 kHz. */
export async function readSound(path: string, track = 0): Promise<Float32Array> {
  const channel = ['-map', `0:a:${track}`, '-af', 'pan=mono|c0=c0'];
  const { buffer } = await decodeRaw(path, ...channel, '-ar', '48000', '-f', 'f32le');
  return new Float32Array(buffer);
}
