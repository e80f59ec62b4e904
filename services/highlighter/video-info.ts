import { askProgram } from 'util/ask-program';
import { refuseDisguisedPlaylist } from 'util/playlists';
import { needsToneMapping } from 'util/tone-mapping';
import { FFPROBE_EXE } from './constants';
import { asFile } from './ffmpeg';

interface ProbedStream {
  codec_type?: string;
  codec_name?: string;
  width?: number;
  height?: number;
  color_space?: string;
  color_transfer?: string;
  r_frame_rate?: string;
  nb_frames?: string;
  disposition?: { attached_pic?: number };
}

const patienceMs = 120_000;

async function probe(path: string) {
  const answer = await askProgram(
    FFPROBE_EXE,
    ['-v', 'error', '-show_streams', '-show_format', '-of', 'json', asFile(path)],
    { patienceMs },
  );
  await refuseDisguisedPlaylist(path);
  const { streams = [], format }: { streams?: ProbedStream[]; format?: { duration?: string } } =
    JSON.parse(answer.toString());
  return {
    duration: Number.parseFloat(format?.duration ?? ''),
    hasAudio: streams.some(stream => stream.codec_type === 'audio'),
    video: streams.find(
      stream => stream.codec_type === 'video' && !stream.disposition?.attached_pic,
    ),
  };
}

async function probeVideo(path: string) {
  const { video, ...rest } = await probe(path);
  if (!video) throw new Error(`${path} has no picture`);
  return { video, ...rest };
}

/** In seconds; not a number when the file doesn't say. */
export const getVideoDuration = async (path: string) => (await probe(path)).duration;

export const getVideoCodec = async (path: string) => (await probeVideo(path)).video.codec_name;

export async function getVideoResolution(path: string) {
  const { video } = await probeVideo(path);
  return { width: Number(video.width), height: Number(video.height) };
}

/** The count is not a number when the file doesn't say. */
export async function getVideoFramerateAndFrameCount(path: string) {
  const { r_frame_rate = '', nb_frames = '' } = (await probeVideo(path)).video;
  const [frames, seconds] = r_frame_rate.split('/').map(Number.parseFloat);
  return { framerate: frames / (seconds || 1), totalFrames: Number.parseInt(nb_frames, 10) };
}

/** How the colours of a file are read: as it says, or else as players do for its size. */
export type ColourMatrix = 'auto' | 'bt709' | 'smpte170m' | 'hdr';

/** What a reel needs to know of a clip. Rejects for a file that can't be one. */
export async function probeClip(path: string) {
  const { video, duration, hasAudio } = await probeVideo(path);
  if (!(duration > 0)) throw new Error(`${path} has no length`);
  const isStated = !!video.color_space && video.color_space !== 'unknown';
  const usual = Number(video.height) >= 720 ? 'bt709' : 'smpte170m';
  const isHdr = needsToneMapping(video.color_transfer);
  const colourMatrix: ColourMatrix = isHdr ? 'hdr' : isStated ? 'auto' : usual;
  return { duration, hasAudio, colourMatrix };
}
