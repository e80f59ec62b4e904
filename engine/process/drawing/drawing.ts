import { decodeFrame } from './decode-frame';
import { decodePicture } from './decode-picture';
import { drawPlaceholder } from './placeholder';
import { drawText } from './text';

/** Everything that needs the canvas library. All of it can take longer than a frame. */
export const drawing = { decodeFrame, decodePicture, drawPlaceholder, drawText };

export type Drawing = typeof drawing;
