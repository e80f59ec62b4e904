// Places the unit square as one bar. Across the canvas x runs from 0 to 1; y counts pixels from the top.
attribute vec2 a_position;

uniform vec2 u_resolution;
uniform vec2 u_translation;
uniform vec2 u_scale;

varying vec2 v_position;

void main() {
  v_position = (a_position * u_scale + u_translation) / u_resolution;
  gl_Position = vec4((v_position * 2.0 - 1.0) * vec2(1.0, -1.0), 0.0, 1.0);
}
