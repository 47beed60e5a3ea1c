import { BufferAttribute, type BufferGeometry, ShaderMaterial, type Texture, Vector2 } from "three";
import { placeholderTexture } from "./textures";

const VERTEX = /* glsl */ `
#include <common>
#include <skinning_pars_vertex>
varying vec2 vUv;
varying vec3 vFacing;
varying vec3 vTowards;
void main() {
  vUv = uv;
  #include <beginnormal_vertex>
  #include <begin_vertex>
  #include <skinbase_vertex>
  #include <skinnormal_vertex>
  #include <skinning_vertex>
  #include <project_vertex>
  vFacing = normalMatrix * objectNormal;
  vTowards = -mvPosition.xyz;
}
`;

/** A smooth picture at any level between its sizes: plain ones show their pixels once they are large. */
const SMOOTH_TEXTURE = /* glsl */ `
vec4 smoothAt( sampler2D map, vec2 at, float level ) {
  vec2 size = vec2( textureSize( map, int( level ) ) );
  vec2 place = at * size + 0.5;
  vec2 whole = floor( place );
  vec2 f = place - whole;
  vec2 r = 1.0 - f;
  vec2 w0 = r * r * r / 6.0;
  vec2 w1 = ( 3.0 * f * f * f - 6.0 * f * f + 4.0 ) / 6.0;
  vec2 w3 = f * f * f / 6.0;
  vec2 w2 = 1.0 - w0 - w1 - w3;
  vec2 g0 = w0 + w1;
  vec2 g1 = w2 + w3;
  vec2 from = ( whole - 1.5 + w1 / g0 ) / size;
  vec2 to = ( whole + 0.5 + w3 / g1 ) / size;
  return g0.y * ( g0.x * textureLod( map, from, level ) + g1.x * textureLod( map, vec2( to.x, from.y ), level ) )
    + g1.y * ( g0.x * textureLod( map, vec2( from.x, to.y ), level ) + g1.x * textureLod( map, to, level ) );
}
vec4 blurredAt( sampler2D map, vec2 at, float level ) {
  return mix( smoothAt( map, at, floor( level ) ), smoothAt( map, at, ceil( level ) ), fract( level ) );
}
`;

const FRAGMENT = /* glsl */ `
uniform sampler2D map;
uniform sampler2D mask;
uniform vec2 part;
uniform float fromTop;
uniform float brightness;
uniform float isLit;
uniform float isUpright;
uniform float isDark;
uniform float fold;
uniform vec2 foldReach;
uniform float foldShift;
varying vec2 vUv;
varying vec3 vFacing;
varying vec3 vTowards;
${SMOOTH_TEXTURE}
void main() {
  vec2 at = isUpright > 0.5 ? vec2( vUv.y, 1.0 - vUv.x ) : vUv;
  float shown = texture2D( mask, at ).r;
  if ( shown <= 0.0 ) discard;
  // The first row of a picture is on top, and its colours are multiplied with their opacity.
  vec2 place = vec2( ( at.x + foldShift - 0.5 ) * part.x + 0.5, ( 1.0 - at.y ) * part.y + fromTop );
  vec4 colour;
  if ( fold > 0.0 ) {
    // While a phone folds, the half that moves blurs and darkens from the edge on.
    float reached = clamp( ( foldReach.x - at.x ) / ( foldReach.x - foldReach.y ) * fold * 2.5, 0.0, 1.0 );
    float blur = sqrt( reached / 0.75 );
    colour = blurredAt( map, clamp( place, 0.0, 1.0 ), 8.0 * blur );
    colour.rgb *= 0.25 + 0.75 * ( 1.0 - smoothstep( 0.9, 1.3, blur ) );
    colour.rgb *= 1.0 - fold * smoothstep( 0.9, 1.0, 2.0 * abs( at.y - 0.5 ) );
  } else colour = texture2D( map, place, -0.6 );
  // Behind a picture that can be seen through a screen is black; a plain card has nothing there.
  float solid = max( colour.a, isDark );
  vec3 stored = solid > 0.0 ? colour.rgb / solid : vec3( 0.0 );
  vec3 light = mix( pow( ( stored + 0.055 ) / 1.055, vec3( 2.4 ) ), stored / 12.92, vec3( lessThan( stored, vec3( 0.04045 ) ) ) );
  // A screen that is seen from the side sends less light.
  float facing = abs( dot( normalize( vFacing ), normalize( vTowards ) ) );
  light *= isLit * brightness * pow( 0.8 + 0.2 * pow( facing, 1.3 ), 2.2 );
  gl_FragColor = vec4( light, shown * solid );
}
`;

/** Bodies are drawn with dark screens where they stay for several frames of a film. One for all screens. */
export const screenLight = { value: 1 };

/** Shows pictures as they are stored, whatever light falls on the device. */
export function createScreenMaterial() {
  const material = new ShaderMaterial({
    name: "Screen",
    vertexShader: VERTEX,
    fragmentShader: FRAGMENT,
    uniforms: {
      map: { value: placeholderTexture() as Texture },
      mask: { value: null as Texture | null },
      /** The share of the picture's sides that is seen. */
      part: { value: new Vector2(1, 1) },
      /** The share of its height above that. */
      fromTop: { value: 0 },
      brightness: { value: 1 },
      isLit: screenLight,
      isUpright: { value: 0 },
      isDark: { value: 1 },
      /** How far a phone is folded, and between which places of its picture that shows, as shares of its width. */
      fold: { value: 0 },
      foldReach: { value: new Vector2(0.55, 0) },
      foldShift: { value: 0 },
    },
    transparent: true,
    toneMapped: false,
  });
  material.customProgramCacheKey = () => "velk-screen";
  return material;
}
export type ScreenMaterial = ReturnType<typeof createScreenMaterial>;

/** As long as a phone's screen, or longer: such a picture is a page, which begins at its top. */
const PAGE_ASPECT = 0.57;

/** Has the middle of a picture fill a screen, and the top of a page. Both are width by height. */
export function applyCover({ uniforms }: ScreenMaterial, picture: number, screen: number): void {
  const height = Math.min(1, picture / screen);
  uniforms.part.value.set(Math.min(1, screen / picture), height);
  uniforms.fromTop.value = picture < PAGE_ASPECT ? 0 : (1 - height) / 2;
}

/** Spreads a picture over a flat screen and answers the screen's measures and where it looks. */
export function spreadPicture(geometry: BufferGeometry): { width: number; height: number; side: 1 | -1 } {
  geometry.computeBoundingBox();
  const { min, max } = geometry.boundingBox!;
  const [width, height] = [max.x - min.x, max.y - min.y];
  const { position, normal } = geometry.attributes;
  const side = normal?.getZ(0) < 0 ? -1 : 1;
  const uv = new Float32Array(position.count * 2);
  for (let index = 0; index < position.count; index++) {
    const across = (position.getX(index) - min.x) / width;
    uv[index * 2] = side > 0 ? across : 1 - across;
    uv[index * 2 + 1] = (position.getY(index) - min.y) / height;
  }
  geometry.setAttribute("uv", new BufferAttribute(uv, 2));
  return { width, height, side };
}
