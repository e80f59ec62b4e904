/*
 * Builds a WebGL program around the GLSL of one transition and returns the functions that draw
 * with it and free it. The shaders are compiled once; each draw then sets the uniforms anew, first
 * those that every transition shares, then the ones listed in the shader's `paramsTypes`. The
 * caller owns the context and must have an array buffer with three corners bound when it draws.
 * Bad modes, types and textures throw, while a missing texture only warns.
 */
import type { Shader } from 'gl-transitions';
import { compileShaderSource, linkShaderProgram } from 'util/shaders';
import type { TransitionParams } from '../transitions';
import type { Texture2D } from './texture-2d';

/** For a transition (0, 0) is the bottom left. It is drawn upside down, since the lowest row is read first. */
const vertexSource = `
attribute vec2 _p;
varying vec2 _uv;
void main() {
  gl_Position = vec4(_p, 0.0, 1.0);
  _uv = vec2(1.0 + _p.x, 1.0 - _p.y) / 2.0;
}`;

/** Where a place of the canvas lies in a picture of the proportion `r`. */
const resizeModes: Record<string, string | undefined> = {
  cover: '0.5 + (uv - 0.5) * min(vec2(ratio / r, r / ratio), 1.0)',
  contain: '0.5 + (uv - 0.5) * max(vec2(ratio / r, r / ratio), 1.0)',
  stretch: 'uv',
};

/**
 * The resize formula is pasted in where its names `uv`, `r` and `ratio` exist. With cover, a
 * canvas of ratio 2 and a square picture give min((2, 0.5), 1) = (1, 0.5): the full width and the
 * middle half of the height. The flip of y is needed because the first row of a texture is the
 * picture's top.
 */
const fragmentSource = (glsl: string, resize: string) => `
precision highp float;
varying vec2 _uv;
uniform sampler2D from, to;
uniform float progress, ratio, _fromR, _toR;
vec2 _place(vec2 uv, float r) {
  vec2 place = ${resize};
  return vec2(place.x, 1.0 - place.y);
}
vec4 getFromColor(vec2 uv) { return texture2D(from, _place(uv, _fromR)); }
vec4 getToColor(vec2 uv) { return texture2D(to, _place(uv, _toR)); }
${glsl}
void main() { gl_FragColor = transition(_uv); }`;

type Dimension = 2 | 3 | 4;

function dimensionOf(type: string, kind: 'Vector' | 'Matrix') {
  if (/[234]$/.test(type)) return Number(type.at(-1)) as Dimension;
  throw new Error(`${kind} dimension for type ${type} is outside valid range`);
}

function setUniform(
  gl: WebGLRenderingContext,
  location: WebGLUniformLocation | null,
  type: string,
  value: unknown,
) {
  // Single values and plain arrays both become a list of numbers, and true becomes 1. A missing
  // value becomes NaN.
  const numbers = [value].flat().map(Number);
  if (type === 'float') return gl.uniform1fv(location, numbers);
  if (type === 'int' || type === 'bool') return gl.uniform1iv(location, numbers);
  if (type.includes('mat')) {
    // WebGL 1 accepts only false for the transposition, so the numbers must come column by column.
    return gl[`uniformMatrix${dimensionOf(type, 'Matrix')}fv`](location, false, numbers);
  }
  if (!type.includes('vec')) throw new Error(`Unrecognized uniform type ${type}`);
  const size = dimensionOf(type, 'Vector');
  // Only bvec, ivec and vec pass. The size was checked before, so vec5 fails there and uvec2 here.
  // From here vec3 leads to uniform3fv, and bvec2, like ivec2, to uniform2iv.
  if (!/^[biv]/.test(type)) throw new Error(`Unrecognized vector data type ${type}`);
  gl[`uniform${size}${type.startsWith('v') ? 'f' : 'i'}v`](location, numbers);
}

function bindTexture(name: string, texture: Partial<Texture2D>, unit: number) {
  if (texture.bind) return texture.bind(unit);
  throw new Error(`uniform[${name}]: A gl-texture2d API-like object was expected`);
}

/** It draws the triangle of the current array buffer. */
export function createTransition(
  gl: WebGLRenderingContext,
  shader: Shader,
  { resizeMode = 'cover' } = {},
) {
  const resize = resizeModes[resizeMode];
  if (!resize) throw new Error(`invalid resizeMode=${resizeMode}`);
  const vertex = compileShaderSource(gl, vertexSource, gl.VERTEX_SHADER);
  const fragment = compileShaderSource(gl, fragmentSource(shader.glsl, resize), gl.FRAGMENT_SHADER);
  if (!vertex || !fragment) throw new Error('Failed to create WebGL shaders!');
  const program = linkShaderProgram(gl, vertex, fragment);
  if (!program) throw new Error('Failed to create WebGL program!');
  const position = gl.getAttribLocation(program, '_p');
  // A uniform that the program doesn't use has the location null, which WebGL ignores without an
  // error.
  const set = (name: string, type: string, value: unknown) =>
    setUniform(gl, gl.getUniformLocation(program, name), type, value);

  return {
    draw(
      progress: number,
      from: Texture2D,
      to: Texture2D,
      width = gl.drawingBufferWidth,
      height = gl.drawingBufferHeight,
      params: TransitionParams = {},
    ) {
      // biome-ignore lint/correctness/useHookAtTopLevel: a method of WebGL, and no hook
      gl.useProgram(program);
      // Uniforms go to the program in use, so none may be set before `useProgram`.
      set('ratio', 'float', width / height);
      set('progress', 'float', progress);
      set('from', 'int', from.bind(0));
      set('to', 'int', to.bind(1));
      set('_fromR', 'float', from.width / from.height);
      set('_toR', 'float', to.width / to.height);
      // The frames hold units 0 and 1. The number grows only for textures that are there, so a
      // missing one leaves no gap.
      let unit = 2;
      for (const [name, type] of Object.entries(shader.paramsTypes)) {
        // Only null and undefined fall back to the default; 0 and false are kept.
        const value = params[name] ?? shader.defaultParams[name];
        if (type !== 'sampler2D') set(name, type, value);
        else if (value) set(name, 'int', bindTexture(name, value, unit++));
        else
          console.warn(
            `uniform[${name}]: A texture MUST be defined for uniform sampler2D of a texture`,
          );
      }
      gl.enableVertexAttribArray(position);
      // This ties the attribute to the array buffer bound at this moment, read as pairs of floats
      // without gaps.
      gl.vertexAttribPointer(position, 2, gl.FLOAT, false, 0, 0);
      gl.drawArrays(gl.TRIANGLES, 0, 3);
    },

    dispose() {
      gl.deleteProgram(program);
      gl.deleteShader(vertex);
      gl.deleteShader(fragment);
    },
  };
}
