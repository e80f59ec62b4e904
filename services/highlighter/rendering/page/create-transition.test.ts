/*
 * Draws once with createTransition on a recording proxy instead of a real WebGL context, to check
 * which setter the type of a uniform leads to. Each case gives the shader a single parameter,
 * `own`; types that can't be set must throw.
 */
import type { Shader } from 'gl-transitions';
import { expect, test, vi } from 'vitest';
import { createTransition } from './create-transition';
import type { Texture2D } from './texture-2d';

const texture = { width: 2, height: 1, bind: (unit: number) => unit } as Texture2D;

/** The call with which a shader's own uniform is set. */
function setWith(type: string, own: unknown) {
  const calls: unknown[][] = [];
  // Whatever is read from it is a function. The location of a uniform is its name here, so a
  // setter's first argument tells which uniform it sets.
  const gl = new Proxy({} as WebGLRenderingContext, {
    get:
      (_, method) =>
      (first: unknown, ...values: unknown[]) => {
        if (first === 'own') calls.push([method, ...values]);
        return method === 'getUniformLocation' ? values[0] : true;
      },
  });
  const shader: Shader = { name: 'a', glsl: '', paramsTypes: { own: type }, defaultParams: {} };
  createTransition(gl, shader).draw(0, texture, texture, 2, 1, { own });
  return calls[0];
}

test('uniforms of kinds that none of the offered transitions has are set, or refused', () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  expect(setWith('bvec2', [true, false])).toEqual(['uniform2iv', [1, 0]]);
  expect(setWith('mat2', [1, 2, 3, 4])).toEqual(['uniformMatrix2fv', false, [1, 2, 3, 4]]);
  // Units 0 and 1 belong to the two frames, so the first texture of a shader gets 2.
  expect(setWith('sampler2D', texture)).toEqual(['uniform1iv', [2]]);
  expect(setWith('sampler2D', null)).toBeUndefined();
  for (const [type, message] of [
    ['sampler2D', 'uniform[own]: A gl-texture2d'],
    ['vec5', 'Vector dimension'],
    ['uvec2', 'vector data type'],
    ['double', 'uniform type'],
  ]) {
    expect(() => setWith(type, 1)).toThrow(message);
  }
});
