/** Null when it doesn't compile; the log tells why. */
export function compileShaderSource(
  gl: WebGLRenderingContext,
  source: string,
  stage: GLenum,
): WebGLShader | null {
  const shader = gl.createShader(stage);
  if (!shader) return null;
  gl.shaderSource(shader, source);
  gl.compileShader(shader);
  if (gl.getShaderParameter(shader, gl.COMPILE_STATUS)) return shader;
  console.error('A shader does not compile:', gl.getShaderInfoLog(shader));
  gl.deleteShader(shader);
  return null;
}

/** Null when it doesn't link; the log tells why. */
export function linkShaderProgram(
  gl: WebGLRenderingContext,
  vertexShader: WebGLShader,
  fragmentShader: WebGLShader,
): WebGLProgram | null {
  const program = gl.createProgram();
  gl.attachShader(program, vertexShader);
  gl.attachShader(program, fragmentShader);
  gl.linkProgram(program);
  if (gl.getProgramParameter(program, gl.LINK_STATUS)) return program;
  console.error('A shader program does not link:', gl.getProgramInfoLog(program));
  gl.deleteProgram(program);
  return null;
}
