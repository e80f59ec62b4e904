/** One RGBA frame, whose top row comes first. */
export class Texture2D {
  private readonly texture: WebGLTexture;

  constructor(
    readonly gl: WebGLRenderingContext,
    readonly width: number,
    readonly height: number,
    pixels: Uint8Array | null = null,
  ) {
    this.texture = gl.createTexture();
    if (!this.texture) throw new Error('Failed to initialize WebGL texture!');
    gl.bindTexture(gl.TEXTURE_2D, this.texture);
    // In WebGL 1 a texture whose sides aren't powers of two reads as black unless its filter does
    // without mipmaps and both directions are clamped.
    for (const filter of [gl.TEXTURE_MIN_FILTER, gl.TEXTURE_MAG_FILTER]) {
      gl.texParameteri(gl.TEXTURE_2D, filter, gl.LINEAR);
    }
    for (const direction of [gl.TEXTURE_WRAP_S, gl.TEXTURE_WRAP_T]) {
      gl.texParameteri(gl.TEXTURE_2D, direction, gl.CLAMP_TO_EDGE);
    }
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, width, height, 0, gl.RGBA, gl.UNSIGNED_BYTE, pixels);
  }

  get shape() {
    return [this.width, this.height];
  }

  update(pixels: Uint8Array) {
    const { gl, width, height } = this;
    // This replaces what the active unit holds, so textures must be bound to their units again
    // before a draw.
    gl.bindTexture(gl.TEXTURE_2D, this.texture);
    // Writes into the memory that the constructor reserved, so the size must stay the same.
    gl.texSubImage2D(gl.TEXTURE_2D, 0, 0, 0, width, height, gl.RGBA, gl.UNSIGNED_BYTE, pixels);
  }

  /**
   * Returns the unit, so that the caller can pass it straight on to the sampler's uniform.
   */
  bind(unit: number) {
    this.gl.activeTexture(this.gl.TEXTURE0 + unit);
    this.gl.bindTexture(this.gl.TEXTURE_2D, this.texture);
    return unit;
  }

  dispose() {
    this.gl.deleteTexture(this.texture);
  }
}
