// Colours one bar. Levels are shares of its length.
precision mediump float;

uniform float u_volume;
// The held level, and the width of its mark.
uniform vec2 u_peakHold;
uniform float u_warning;
uniform float u_danger;
uniform vec3 u_green;
uniform vec3 u_yellow;
uniform vec3 u_red;
uniform vec3 u_background;
// How much of its colour the unlit part keeps.
uniform float u_unlitShare;

varying vec2 v_position;

void main() {
  float x = v_position.x;
  vec3 band = x > u_danger ? u_red : x > u_warning ? u_yellow : u_green;
  bool isMark = u_peakHold.x > 0.0 && x > u_peakHold.x && x < u_peakHold.x + u_peakHold.y;
  gl_FragColor = vec4(x < u_volume || isMark ? band : mix(u_background, band, u_unlitShare), 1.0);
}
