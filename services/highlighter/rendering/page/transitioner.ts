/*
 * Turns pairs of RGBA frames into mixed ones on an offscreen canvas with a WebGL context of its
 * own. The constructor sets up the program, two textures and the triangle, all of which are reused
 * for each frame. A caller renders first and then fetches the result; after disposal the object
 * can't be used again.
 */
import type { Shader } from 'gl-transitions';
import type { TransitionParams } from '../transitions';
import { createTransition } from './create-transition';
import { Texture2D } from './texture-2d';

/** It covers the whole canvas. */
const triangle = new Float32Array([-1, -1, -1, 4, 4, -1]);

/** Draws the frames of one transition. All are RGBA, the top row first. */
export class Transitioner {
  readonly transitionType: string;

  private readonly gl: WebGLRenderingContext;
  private readonly transition: ReturnType<typeof createTransition>;
  private readonly textures: Texture2D[];
  private readonly readBuffer: Uint8Array;

  constructor(
    shader: Shader,
    readonly params: TransitionParams | undefined,
    readonly options: { width: number; height: number },
  ) {
    const { width, height } = options;
    const plain = { antialias: false, depth: false, premultipliedAlpha: false };
    const gl = new OffscreenCanvas(width, height).getContext('webgl', plain);
    if (!gl) throw new Error('The browser has no WebGL');
    this.gl = gl;
    this.transitionType = shader.name;
    this.transition = createTransition(gl, shader);
    this.textures = [0, 1].map(() => new Texture2D(gl, width, height));
    this.readBuffer = new Uint8Array(width * height * 4);
    // It stays bound, since each draw reads the buffer that is bound. The triangle's long side is
    // the line x + y = 3, which lies beyond the canvas corner (1, 1).
    gl.bindBuffer(gl.ARRAY_BUFFER, gl.createBuffer());
    gl.bufferData(gl.ARRAY_BUFFER, triangle, gl.STATIC_DRAW);
  }

  renderTransition(fromFrame: Uint8Array, toFrame: Uint8Array, progress: number) {
    const [from, to] = this.textures;
    from.update(fromFrame);
    to.update(toFrame);
    this.transition.draw(progress, from, to, this.options.width, this.options.height, this.params);
  }

  /** The next call overwrites it. */
  getFrame() {
    // Call it right after the draw, with no await between: the browser may clear the canvas once
    // the task ends. The error check below also catches what earlier calls left behind.
    const { gl, options, readBuffer } = this;
    gl.readPixels(0, 0, options.width, options.height, gl.RGBA, gl.UNSIGNED_BYTE, readBuffer);
    // A context whose process has died draws and reads nothing, without an exception.
    if (gl.getError() !== gl.NO_ERROR || gl.isContextLost()) throw new Error('WebGL has failed');
    return readBuffer;
  }

  dispose() {
    this.transition.dispose();
    for (const texture of this.textures) texture.dispose();
    // Frees the context at once, along with the triangle's buffer, instead of waiting for garbage
    // collection. Browsers limit how many contexts may live.
    this.gl.getExtension('WEBGL_lose_context')?.loseContext();
  }
}
