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

/** Both frames have the canvas' size, so nothing needs to be fitted. */
const fragmentSource = (glsl: string) => `
precision highp float;
varying vec2 _uv;
uniform sampler2D from, to;
uniform float progress, ratio;
vec2 _flip(vec2 uv) { return vec2(uv.x, 1.0 - uv.y); }
vec4 getFromColor(vec2 uv) { return texture2D(from, _flip(uv)); }
vec4 getToColor(vec2 uv) { return texture2D(to, _flip(uv)); }
${glsl}
void main() { gl_FragColor = transition(_uv); }`;

/** Single values and vectors: none of the offered transitions has a matrix or a texture of its own. */
function setUniform(
  gl: WebGLRenderingContext,
  location: WebGLUniformLocation | null,
  type: string,
  value: unknown,
) {
  if (!/^(bool|int|float|[bi]?vec[234])$/.test(type)) {
    throw new Error(`Unrecognized uniform type ${type}`);
  }
  const size = (Number(type.at(-1)) || 1) as 1 | 2 | 3 | 4;
  const kind = /^[bi]/.test(type) ? 'i' : 'f';
  gl[`uniform${size}${kind}v`](location, [value].flat().map(Number));
}

/** It draws the triangle of the current array buffer. */
export function createTransition(gl: WebGLRenderingContext, shader: Shader) {
  const vertex = compileShaderSource(gl, vertexSource, gl.VERTEX_SHADER);
  const fragment = compileShaderSource(gl, fragmentSource(shader.glsl), gl.FRAGMENT_SHADER);
  if (!vertex || !fragment) throw new Error('Failed to create WebGL shaders!');
  const program = linkShaderProgram(gl, vertex, fragment);
  if (!program) throw new Error('Failed to create WebGL program!');
  const position = gl.getAttribLocation(program, '_p');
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
      set('ratio', 'float', width / height);
      set('progress', 'float', progress);
      set('from', 'int', from.bind(0));
      set('to', 'int', to.bind(1));
      for (const [name, type] of Object.entries(shader.paramsTypes)) {
        set(name, type, params[name] ?? shader.defaultParams[name]);
      }
      gl.enableVertexAttribArray(position);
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
