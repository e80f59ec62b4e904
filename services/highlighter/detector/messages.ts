import { isRecord } from 'util/records';
import type { AiClipInfo, AiHighlight, AiInput, WebcamCoordinates } from '../models';

export const START_TOKEN = '>>>>';
export const END_TOKEN = '<<<<';

/** In characters. A frame that is still open then will never close. */
const longestFrame = 2 ** 23;

/** Finds the frames in what the detector prints. */
export class MessageBufferHandler {
  private buffer = '';

  appendToBuffer(message: string) {
    this.buffer += message;
  }

  hasCompleteMessage() {
    return this.buffer.includes(START_TOKEN) && this.buffer.includes(END_TOKEN);
  }

  /** With their tokens. What stands outside of frames is dropped. */
  extractCompleteMessages(): string[] {
    const pieces = this.buffer.split(END_TOKEN);
    const rest = pieces.pop() ?? '';
    this.buffer = fromLastStart(rest.slice(-longestFrame)) ?? rest.slice(1 - START_TOKEN.length);
    return pieces.flatMap(piece => fromLastStart(piece)?.concat(END_TOKEN) ?? []);
  }

  clear() {
    this.buffer = '';
  }
}

/** An earlier start belongs to stray text, or to a frame that was broken off. */
function fromLastStart(text: string) {
  const start = text.lastIndexOf(START_TOKEN);
  return start < 0 ? undefined : text.slice(start);
}

/** A text that is no frame comes back as it is. */
export function parseAiHighlighterMessage(messageString: string): unknown {
  const start = messageString.indexOf(START_TOKEN);
  const end = messageString.indexOf(END_TOKEN);
  if (start < 0 || end < 0) return messageString;
  try {
    return JSON.parse(messageString.slice(start + START_TOKEN.length, end));
  } catch (error) {
    console.warn('Error parsing ai highlighter message:', error);
    return undefined;
  }
}

export const isNumber = (value: unknown): value is number => Number.isFinite(value);

const isTime = (value: unknown): value is number => isNumber(value) && value >= 0;

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

function readInput(input: unknown): AiInput[] {
  if (!isRecord(input)) return [];
  const { type, start_time, end_time, ...others } = input;
  if (typeof type !== 'string' || !isTime(start_time)) return [];
  return [{ ...others, type, start_time, ...(isTime(end_time) && { end_time }) }];
}

function isBox(box: unknown): box is WebcamCoordinates {
  if (!isRecord(box)) return false;
  const { x1, y1, x2, y2 } = box;
  return isNumber(x1) && isNumber(y1) && isNumber(x2) && isNumber(y2) && x1 < x2 && y1 < y2;
}

function readMetadata(metadata: unknown): AiClipInfo['metadata'] {
  const { round, webcam_coordinates, ...others } = isRecord(metadata) ? metadata : {};
  return {
    ...others,
    ...(isNumber(round) && { round }),
    ...(isBox(webcam_coordinates) && { webcam_coordinates }),
  };
}

/** Leaves out what is malformed: these values go into file names and into ffmpeg's arguments. */
export const readHighlights = (list: unknown[]): AiHighlight[] =>
  list
    .filter(isRecord)
    .flatMap(({ start_time, end_time, inputs, input_types, score, metadata }) => {
      if (!isTime(start_time) || !isTime(end_time) || end_time < start_time) return [];
      return {
        start_time,
        end_time,
        inputs: listOf(inputs).flatMap(readInput),
        input_types: listOf(input_types).filter(type => typeof type === 'string'),
        score: isNumber(score) ? score : 0,
        metadata: readMetadata(metadata),
      };
    });
