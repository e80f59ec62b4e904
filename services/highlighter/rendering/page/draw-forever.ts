import type { Shader } from 'gl-transitions';
import { frameBytes } from '../export-options';
import type { TransitionParams } from '../transitions';
import { toPlanar, toRgba } from './planar';
import { Transitioner } from './transitioner';

export interface PageSetup {
  width: number;
  height: number;
  transitions: { shader: Shader; params?: TransitionParams }[];
}

export interface Drawing {
  id: string;
  type: string;
  progress: number;
}

/**
 * Fresh memory for each answer would take longer than drawing it. Each read takes the buffer away from
 * its views, so the caller goes on with the one that is returned.
 */
async function readInto({ buffer }: Uint8Array<ArrayBuffer>, response: Response) {
  const reader = response.body!.getReader({ mode: 'byob' });
  for (let filled = 0; filled < buffer.byteLength; ) {
    const { value, done } = await reader.read(new Uint8Array(buffer, filled));
    if (done) throw new Error('The frames came only in part');
    buffer = value.buffer;
    filled += value.length;
  }
  // Only an answer that is read to its end frees its connection.
  await reader.read(new Uint8Array(1));
  return new Uint8Array(buffer);
}

/** Fetches two frames, draws one, and brings it back. Rejects when it can't go on. */
export async function drawForever({ transitions, ...size }: PageSetup): Promise<never> {
  const planar = new Uint8Array(frameBytes(size));
  const [from, to] = [0, 1].map(() => new Uint8Array(size.width * size.height * 4));
  let frames = new Uint8Array(2 * planar.length);
  let transitioner: Transitioner | undefined;
  let result: RequestInit = {};
  for (;;) {
    const response = await fetch('next', { method: 'POST', ...result });
    const { id, type, progress }: Drawing = JSON.parse(response.headers.get('drawing')!);
    if (transitioner?.transitionType !== type) {
      transitioner?.dispose();
      const { shader, params } = transitions.find(({ shader }) => shader.name === type)!;
      transitioner = new Transitioner(shader, params, size);
    }
    frames = await readInto(frames, response);
    await toRgba(frames, size, from);
    await toRgba(frames.subarray(planar.length), size, to);
    transitioner.renderTransition(from, to, progress);
    toPlanar(transitioner.getFrame(), size, planar);
    // The browser sends a blob much faster than an array.
    result = { headers: { drawn: id }, body: new Blob([planar]) };
  }
}
