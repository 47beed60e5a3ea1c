/** A pane of glass over a picture. Lengths are pixels, and the picture's first row is at the top. */

export const QUAD = `
attribute vec2 a_pos;
varying vec2 vUv;
void main() {
  vUv = a_pos * 0.5 + 0.5;
  gl_Position = vec4(a_pos, 0.0, 1.0);
}`;

/**
 * One pass blurs along one direction only: nine samples, the middle one and four to either side,
 * `uStep` apart, which is a share of the picture and not a number of pixels. The weights add up to
 * 1 (0.227027 + 2 × 0.386486), so the picture keeps its brightness; a change to one has to be made
 * up for in the others. A full blur takes a pass across and a pass down, which needs 18 samples
 * for a pixel instead of 81. Samples beyond the border depend on how the texture wraps.
 */
export const BLUR = `
precision mediump float;
varying vec2 vUv;
uniform sampler2D uMap;
uniform vec2 uStep;
void main() {
  vec4 sum = texture2D(uMap, vUv) * 0.227027;
  sum += (texture2D(uMap, vUv + uStep) + texture2D(uMap, vUv - uStep)) * 0.194594;
  sum += (texture2D(uMap, vUv + 2.0 * uStep) + texture2D(uMap, vUv - 2.0 * uStep)) * 0.121622;
  sum += (texture2D(uMap, vUv + 3.0 * uStep) + texture2D(uMap, vUv - 3.0 * uStep)) * 0.054054;
  sum += (texture2D(uMap, vUv + 4.0 * uStep) + texture2D(uMap, vUv - 4.0 * uStep)) * 0.016216;
  gl_FragColor = sum;
}`;

/**
 * `main` first turns a pixel into the pane's own axes, with the centre at 0. `distanceTo` is
 * negative inside: for a pane of 200 by 100 with a radius of 20, the centre gives -30 + 0 - 20 =
 * -50, the way to the nearest edge. The slope of `heightAt` shifts where the picture is read, with
 * red and blue to either side of green. Rows count from the top here but from the bottom in `vUv`,
 * hence `1.0 - vUv.y` and the minus in `toPicture`. `uBevel` and `uSplay` must stay above 0, as
 * `smoothstep` is undefined between equal edges.
 */
export const GLASS = `
precision highp float;
varying vec2 vUv;
uniform sampler2D uSharp;
uniform sampler2D uSoft;
uniform vec2 uSize;
uniform vec2 uCentre;
uniform vec2 uTurn;
uniform vec2 uPane;
uniform float uRadius;
uniform float uPx;
uniform float uRefraction;
uniform float uChroma;
uniform float uEdge;
uniform float uSpecular;
uniform float uBevel;
uniform float uSplay;

float distanceTo(vec2 at) {
  vec2 halfPane = uPane * 0.5;
  float corner = min(uRadius, min(halfPane.x, halfPane.y));
  vec2 beyond = abs(at) - halfPane + corner;
  return min(max(beyond.x, beyond.y), 0.0) + length(max(beyond, 0.0)) - corner;
}

// The rim is a quarter of a circle.
float heightAt(vec2 at) {
  float depth = clamp(-distanceTo(at), 0.0, uBevel);
  return sqrt(depth * (2.0 * uBevel - depth));
}

vec2 toPicture(vec2 shift) {
  vec2 turned = vec2(shift.x * uTurn.x - shift.y * uTurn.y, shift.x * uTurn.y + shift.y * uTurn.x);
  return vec2(turned.x, -turned.y) / uSize;
}

float highlight(vec3 normal, vec3 light, float sharpness) {
  vec3 between = normalize(normalize(light) + vec3(0.0, 0.0, 1.0));
  return pow(max(dot(normal, between), 0.0), sharpness);
}

void main() {
  vec2 at = vec2(vUv.x, 1.0 - vUv.y) * uSize - uCentre;
  at = vec2(at.x * uTurn.x + at.y * uTurn.y, -at.x * uTurn.y + at.y * uTurn.x);
  float outside = distanceTo(at);
  if (outside > 1.0) {
    gl_FragColor = vec4(0.0);
    return;
  }
  float inside = -outside;
  vec2 halfPane = uPane * 0.5;
  float rim = 1.0 - smoothstep(0.0, min(halfPane.x, halfPane.y) * uSplay, inside);
  float deep = smoothstep(0.0, uBevel, inside);

  vec2 along = vec2(2.0 * uPx, 0.0);
  vec2 slope = vec2(
    heightAt(at + along.xy) - heightAt(at - along.xy),
    heightAt(at + along.yx) - heightAt(at - along.yx)
  ) / (4.0 * uPx);
  vec3 normal = normalize(vec3(-slope, 1.0));

  vec2 bent = slope * (1.0 - 1.0 / 1.5);
  vec2 through = bent * heightAt(at) / max(2.0 * uBevel, 1.0);
  vec2 shift = (2.0 * bent + through) * uRefraction * 30.0 * uPx;
  shift -= at / max(halfPane, vec2(1.0)) * uRefraction * 4.0 * uPx * deep;
  vec2 source = vUv + toPicture(shift);
  vec2 split = toPicture(normal.xy * uChroma * 36.0 * uPx * (0.7 * rim + 0.3));

  vec3 sharp = vec3(
    texture2D(uSharp, source + split).r,
    texture2D(uSharp, source).g,
    texture2D(uSharp, source - split).b
  );
  vec3 soft = vec3(
    texture2D(uSoft, source + split).r,
    texture2D(uSoft, source).g,
    texture2D(uSoft, source - split).b
  );
  vec3 colour = mix(sharp, soft, 1.0 - 0.15 * rim) * (1.0 + 0.06 * deep);

  float grazing = pow(1.0 - abs(normal.z), 4.0);
  float shine = highlight(normal, vec3(0.4, -0.7, 1.0), 90.0)
    + 0.3 * highlight(normal, vec3(-0.3, 0.5, 1.0), 50.0)
    + 0.1 * pow(max(dot(normal, normalize(vec3(0.1, -0.3, 1.0))), 0.0), 6.0)
    + 0.6 * highlight(normal, vec3(0.0, -0.9, 0.4), 120.0);
  float lip = smoothstep(-2.5 * uPx, -1.5 * uPx, outside) * (1.0 - smoothstep(-uPx, 0.0, outside));
  lip *= 0.4 + 0.6 * (0.5 - 0.5 * normalize(at / halfPane + 0.0001).y);
  float glow = rim * uEdge * 0.22 + (1.0 - smoothstep(0.0, 5.0 * uPx, inside)) * uEdge * 0.15;
  float around = (normal.x * 0.5 + 0.5) * grazing * 0.08;
  colour += shine * uSpecular + glow + lip * uEdge * 0.55 + around;
  colour = mix(colour, vec3(1.0), grazing * 0.2);
  gl_FragColor = vec4(colour, 1.0 - smoothstep(-1.5 * uPx, 0.5 * uPx, outside));
}`;
