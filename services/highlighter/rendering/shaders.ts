import shaders, { type Shader } from 'gl-transitions';

export function findShader(type: string): Shader {
  const shader = shaders.find(({ name }) => name === type);
  if (!shader) throw new Error(`There is no transition "${type}"`);
  return shader;
}
