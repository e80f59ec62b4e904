import { ffmpeg } from 'services/highlighter/clips.fixture';
import { decodeRaw, readSound } from './film';
import { toneLevel } from './sound-server';

const rate = 30;
const samplesOfFrame = 48_000 / rate;

export const makeMedia = (...args: string[]) => ffmpeg('-f', 'lavfi', '-i', ...args);

/** The frames at which a level jumps after a pause. */
function findOnsets(levels: number[]): number[] {
  const threshold = Math.max(...levels) / 2;
  const isOn = levels.map(level => level > threshold);
  return isOn.flatMap((on, at) =>
    on && at >= 4 && !isOn.slice(at - 4, at).includes(true) ? at : [],
  );
}

/** Of a film with a colour in its upper half, flashes in its lower one and beeps of 1 kHz; at 30 frames a second. */
export async function readMarks(path: string) {
  const filters = `fps=${rate},format=rgb24,scale=1:4:flags=area`;
  const [bytes, sound] = await Promise.all([
    decodeRaw(path, '-vf', filters, '-f', 'rawvideo'),
    readSound(path),
  ]);
  const frames = Array.from({ length: bytes.length / 12 }, (_, frame) => frame);
  const soundOf = (frame: number, count = 1) =>
    sound.subarray(frame * samplesOfFrame, (frame + count) * samplesOfFrame);
  return {
    colorAt: (frame: number) => [...bytes.subarray(frame * 12, frame * 12 + 3)],
    soundOf,
    flashes: findOnsets(frames.map(frame => bytes[frame * 12 + 10])),
    beeps: findOnsets(frames.map(frame => toneLevel(soundOf(frame), 1000) || 0)),
  };
}
