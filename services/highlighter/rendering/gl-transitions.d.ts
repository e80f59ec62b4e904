declare module 'gl-transitions' {
  export interface Shader {
    name: string;
    /** Defines `vec4 transition(vec2 uv)`. */
    glsl: string;
    /** The GLSL type of each uniform of its own. */
    paramsTypes: Record<string, string>;
    defaultParams: Record<string, unknown>;
  }

  const shaders: Shader[];
  export default shaders;
}
