/** The page of the rendering's browser. It fetches two frames, draws one, and brings it back. */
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
  type: string;
  progress: number;
}

/** Rejects when it can't go on. */
export async function drawForever({ transitions, ...size }: PageSetup): Promise<never> {
  const planar = new Uint8Array(frameBytes(size));
  const [from, to] = [0, 1].map(() => new Uint8Array(size.width * size.height * 4));
  let transitioner: Transitioner | undefined;
  let body: Blob | undefined;
  for (;;) {
    const response = await fetch('next', { method: 'POST', body });
    const { type, progress }: Drawing = JSON.parse(response.headers.get('drawing')!);
    if (transitioner?.transitionType !== type) {
      transitioner?.dispose();
      const { shader, params } = transitions.find(({ shader }) => shader.name === type)!;
      transitioner = new Transitioner(shader, params, size);
    }
    const frames = new Uint8Array(await response.arrayBuffer());
    await toRgba(frames, size, from);
    await toRgba(frames.subarray(planar.length), size, to);
    transitioner.renderTransition(from, to, progress);
    toPlanar(transitioner.getFrame(), size, planar);
    // The browser sends a blob much faster than an array.
    body = new Blob([planar]);
  }
}
