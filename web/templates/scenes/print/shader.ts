/*
 * Turns three's physical material into printed stock with grain, ink, foil, varnish, page edges
 * and a soft shadow of the print on itself. GLSL pieces are spliced in at named chunks of the
 * engine's own shader when a program is built. Attributes pass through the varyings into the
 * fragment stage, where the colour step declares noise and masks that the normal, surface and
 * light steps read, so those don't compile without it. Two sets of uniforms feed the pieces.
 */
import { Color, Matrix4, type MeshPhysicalMaterial, type Texture, Vector2, Vector3, Vector4 } from "three";

/** What all materials of one print share: the shadow that it throws on itself. */
export const createShadowUniforms = () => ({
  uShadowMap: { value: null as Texture | null },
  uShadowMatrix: { value: new Matrix4() },
  uShadowOn: { value: 0 },
  /** Half the width of what the shadow's camera sees, and how deep it sees. */
  uShadowRange: { value: new Vector2(1, 1) },
  /** Even light that only paper sees: what shines mirrors a darker room, and needs it for its contrast. */
  uFill: { value: 0 },
  uKeyDir: { value: new Vector3(-2, 1.5, 2.5).normalize() },
  /** Another number for each sample of a frame: together they make soft shadows smooth. */
  uSample: { value: 0 },
});
export type ShadowUniforms = ReturnType<typeof createShadowUniforms>;

/**
 * Each call makes new holders, so materials can differ in paper while they share one set of shadow
 * uniforms. The Xf vectors hold a scale in xy and an offset in zw: 1, 1, 0, 0 shows a picture as
 * it is. Lengths are metres. Textures start as null with their On flags at 0; set both together.
 */
export const createPaperUniforms = () => ({
  uArt: { value: null as Texture | null },
  uArtOn: { value: 0 },
  /** 0 while the picture only says where ink is. */
  uArtPrint: { value: 1 },
  uFx: { value: null as Texture | null },
  uFxOn: { value: 0 },
  /** The ink's picture has no holes: its white counts as one. */
  uInkLuma: { value: 0 },
  /** 1 print, 2 relief, 3 foil, 4 varnish. */
  uInkMode: { value: 1 },
  uInkRelief: { value: 0 },
  uFoil: { value: new Color(0, 0, 0) },
  uHolo: { value: 0 },
  /** Depth and edge of the relief in metres, and its softness. */
  uFx3: { value: new Vector3(0, 0.00015, 0.5) },
  uFoilShine: { value: 0.35 },
  uFaceSize: { value: new Vector2(0.21, 0.297) },
  uArtXf: { value: new Vector4(1, 1, 0, 0) },
  uFxXf: { value: new Vector4(1, 1, 0, 0) },
  uGrain: { value: 0.42 },
  uGrainScale: { value: 1 },
  uScatter: { value: 0.42 },
  uSpread: { value: 0.0025 },
  uThin: { value: 0.5 },
  uShadows: { value: 0.66 },
  uHoloStock: { value: 0 },
  uPages: { value: 0 },
  uPageT: { value: 0.0001 },
  uGutter: { value: 0 },
  uUnits: { value: 1 },
});
export type PaperUniforms = ReturnType<typeof createPaperUniforms>;

/**
 * Both stages take this one text, because a varying must have the same type in each for the
 * program to link.
 */
const VARYINGS = /* glsl */ `
varying vec2 vFace;
varying vec3 vPaper;
varying float vOpenEdge;
varying vec3 vPlace;
`;

const VERTEX_HEAD = /* glsl */ `
attribute vec2 aUv;
attribute vec3 aPaper;
attribute float aEdge;
${VARYINGS}
`;

/**
 * Goes in after fog_vertex, late in main, where transformed holds the final local position. vPlace
 * is in world space, as uShadowMatrix expects.
 */
const VERTEX = /* glsl */ `
vFace = aUv;
vPaper = aPaper;
vOpenEdge = aEdge;
vPlace = ( modelMatrix * vec4( transformed, 1.0 ) ).xyz;
`;

/** Spreads samples evenly over a disc. */
const DISC = [
  [-0.94201624, -0.39906216],
  [0.94558609, -0.76890725],
  [-0.0941841, -0.9293887],
  [0.34495938, 0.2938776],
  [-0.91588581, 0.45771432],
  [-0.81544232, -0.87912464],
  [-0.38277543, 0.27676845],
  [0.97484398, 0.75648379],
  [0.44323325, -0.97511554],
  [0.53742981, -0.4737342],
  [-0.26496911, -0.41893023],
  [0.79197514, 0.19090188],
  [-0.2418884, 0.99706507],
  [-0.81409955, 0.9143759],
  [0.19984126, 0.78641367],
  [0.14383161, -0.1410079],
];

/**
 * litShare looks twice. Eight taps within 0.025 of the map find what stands nearer to the light;
 * with none the place is lit. Their mean depth gives a distance that sets the blur: 0.02 away with
 * a half width of 0.2 gives 0.02 * 1.2 / 0.4 * 0.5 = 0.03 of the map, held between 3 texels and
 * 0.055. Then 16 taps vote. Places outside the map count as lit. In inkAt, uInkLuma judges by the
 * darkest channel: white gives 0, and 0.84 or less counts in full.
 */
const HEAD = /* glsl */ `
${VARYINGS}
uniform sampler2D uArt;
uniform sampler2D uFx;
uniform sampler2D uShadowMap;
uniform float uArtOn, uArtPrint, uFxOn, uInkLuma, uInkMode, uInkRelief, uHolo, uFoilShine;
uniform float uGrain, uGrainScale, uScatter, uSpread, uThin, uShadows, uHoloStock, uPages, uPageT, uGutter, uUnits;
uniform float uShadowOn, uSample, uFill;
uniform vec3 uFoil, uFx3, uKeyDir;
uniform vec2 uFaceSize, uShadowRange;
uniform vec4 uArtXf, uFxXf;
uniform mat4 uShadowMatrix;

const vec2 DISC[ 16 ] = vec2[]( ${DISC.map((point) => `vec2( ${point.join(", ")} )`).join(", ")} );

float hash2( vec2 p ) {
  p = fract( p * vec2( 123.34, 456.21 ) );
  p += dot( p, p + 45.32 );
  return fract( p.x * p.y );
}
float valueNoise( vec2 p ) {
  vec2 cell = floor( p );
  vec2 f = p - cell;
  f = f * f * ( 3.0 - 2.0 * f );
  float low = mix( hash2( cell ), hash2( cell + vec2( 1.0, 0.0 ) ), f.x );
  float high = mix( hash2( cell + vec2( 0.0, 1.0 ) ), hash2( cell + 1.0 ), f.x );
  return 2.0 * mix( low, high, f.y ) - 1.0;
}
// Fades out before it gets finer than pixels.
float octave( vec2 p, vec2 cell, float footprint ) {
  float fade = 1.0 - smoothstep( 0.35, 0.9, footprint / min( cell.x, cell.y ) );
  return fade > 0.0 ? valueNoise( p / cell ) * fade : 0.0;
}

// The first row of a picture is on top, and its colours are multiplied with their opacity.
vec4 storedAt( sampler2D map, vec4 part, vec2 face, float bias ) {
  vec2 at = face * part.xy + part.zw;
  vec4 colour = texture2D( map, vec2( at.x, 1.0 - at.y ), bias );
  return vec4( colour.a > 0.0 ? min( colour.rgb / colour.a, 1.0 ) : vec3( 0.0 ), colour.a );
}
vec4 printedAt( sampler2D map, vec4 part, vec2 face ) {
  vec4 colour = storedAt( map, part, face, -0.6 );
  vec3 light = mix( pow( ( colour.rgb + 0.055 ) / 1.055, vec3( 2.4 ) ), colour.rgb / 12.92, vec3( lessThan( colour.rgb, vec3( 0.04045 ) ) ) );
  return vec4( light, colour.a );
}
#ifdef PAPER_INK
float inkAt( vec2 face ) {
  vec4 colour = uFxOn > 0.5 ? storedAt( uFx, uFxXf, face, 0.0 ) : storedAt( uArt, uArtXf, face, 0.0 );
  if ( uInkLuma < 0.5 ) return colour.a;
  return colour.a * smoothstep( 0.025, 0.16, 1.0 - min( colour.r, min( colour.g, colour.b ) ) );
}
// Loops keep the program small: written out, it takes minutes to build where a processor imitates the graphics card.
const vec3 TAPS[ 9 ] = vec3[]( vec3( 0.0, 0.0, 4.0 ), vec3( 1.0, 0.0, 2.0 ), vec3( -1.0, 0.0, 2.0 ), vec3( 0.0, 1.0, 2.0 ),
  vec3( 0.0, -1.0, 2.0 ), vec3( 1.0, 1.0, 1.0 ), vec3( -1.0, -1.0, 1.0 ), vec3( 1.0, -1.0, 1.0 ), vec3( -1.0, 1.0, 1.0 ) );
#endif

#ifdef PAPER_SHADED
/** How much of the key light reaches a place: soft where what stands before it is far. */
float litShare( vec3 place, vec3 facing ) {
  vec4 seen = uShadowMatrix * vec4( place + facing * 0.002 * uShadowRange.x, 1.0 );
  vec3 at = seen.xyz / seen.w;
  if ( any( lessThan( at.xy, vec2( 0.0 ) ) ) || any( greaterThan( at.xy, vec2( 1.0 ) ) ) || at.z > 1.0 ) return 1.0;
  float depth = at.z - 0.00015;
  // A sheet that is seen at an angle is no shadow on itself: its own depth changes from place to place.
  vec3 along = normalize( cross( facing, abs( facing.y ) < 0.9 ? vec3( 0.0, 1.0, 0.0 ) : vec3( 1.0, 0.0, 0.0 ) ) );
  vec3 a = mat3( uShadowMatrix ) * along;
  vec3 b = mat3( uShadowMatrix ) * cross( facing, along );
  float area = a.x * b.y - a.y * b.x;
  vec2 rise = abs( area ) > 0.0000001 ? vec2( b.y * a.z - a.y * b.z, a.x * b.z - b.x * a.z ) / area : vec2( 0.0 );
  float angle = 6.2831853 * hash2( gl_FragCoord.xy + 17.0 * uSample );
  mat2 turn = mat2( cos( angle ), sin( angle ), -sin( angle ), cos( angle ) );
  float blockers = 0.0;
  float found = 0.0;
  for ( int i = 0; i < 16; i += 2 ) {
    vec2 aside = turn * DISC[ i ] * 0.025;
    float near = textureLod( uShadowMap, at.xy + aside, 0.0 ).r - dot( rise, aside );
    if ( near < depth ) { blockers += near; found += 1.0; }
  }
  if ( found == 0.0 ) return 1.0;
  float away = ( depth - blockers / found ) * uShadowRange.y;
  float radius = clamp( away * 1.2 / ( 2.0 * uShadowRange.x ) * 0.5, 3.0 / float( textureSize( uShadowMap, 0 ).x ), 0.055 );
  float lit = 0.0;
  for ( int i = 0; i < 16; i ++ ) {
    vec2 aside = turn * DISC[ i ] * radius;
    lit += step( depth, textureLod( uShadowMap, at.xy + aside, 0.0 ).r - dot( rise, aside ) );
  }
  return lit / 16.0;
}
#endif
`;

/**
 * Its locals stay open for the later pieces. ink stays 0 without PAPER_INK and in mode 1, where
 * uFx is a second coloured layer instead; the thresholds give it to just one of relief, foil and
 * varnish. Grain and page stripes come before the picture, so that it covers them. 0.2734 is the
 * mean of the fourth-power stripe, 70 / 256, so stripes finer than a pixel fade to the same
 * average tone. With uShadows 0.66 and uGutter 1 the binding keeps 1 - 0.4 * 0.66 = 0.736 of its
 * light.
 */
const COLOUR = /* glsl */ `
vec2 sheet = vPaper.xy;
vec2 sheetX = dFdx( sheet );
vec2 sheetY = dFdy( sheet );
float footprint = max( length( sheetX ), length( sheetY ) );
float fine = octave( sheet, vec2( 0.000045 ) * uGrainScale, footprint );
float broad = octave( sheet, vec2( 0.00028, 0.0000933 ) * uGrainScale, footprint );
float form = 0.6 * octave( sheet, vec2( 0.0005 ) * uGrainScale, footprint ) + 0.4 * octave( sheet + 17.0, vec2( 0.0012 ) * uGrainScale, footprint );
float fibre = 0.65 * fine + 0.35 * broad;
vec4 art = uArtOn > 0.5 ? printedAt( uArt, uArtXf, vFace ) : vec4( 0.0 );
float ink = 0.0;
#ifdef PAPER_INK
  if ( uInkMode > 1.5 ) ink = inkAt( vFace );
#endif
float relief = uInkMode < 2.5 ? ink : 0.0;
float foil = uInkMode > 2.5 && uInkMode < 3.5 ? ink : 0.0;
float varnish = uInkMode > 3.5 ? ink : 0.0;
float holoStock = uHoloStock * ( 1.0 - art.a * uArtPrint );
float foiled = max( foil, holoStock );

diffuseColor.rgb *= 1.0 + uGrain * ( 0.055 * fibre + 0.14 * broad + 0.17 * form ) * ( 1.0 - foiled ) * ( 1.0 - 0.85 * varnish );
if ( uPages > 0.5 ) {
  float phase = vPaper.z / uPageT;
  float stripe = pow4( 0.5 + 0.5 * cos( 6.2831853 * phase ) );
  float seen = 1.0 - smoothstep( 0.25, 0.6, fwidth( phase ) );
  float tone = 1.0 + ( 0.04 * hash2( vec2( floor( phase ), 3.1 ) ) - 0.02 ) * seen;
  diffuseColor.rgb *= ( 0.88 - 0.32 * mix( 0.2734, stripe, seen ) ) / 0.8 * tone;
}
if ( uArtPrint > 0.5 ) diffuseColor.rgb = mix( diffuseColor.rgb, art.rgb, art.a );
#ifdef PAPER_INK
  if ( uFxOn > 0.5 && uInkMode < 1.5 ) {
    vec4 layer = printedAt( uFx, uFxXf, vFace );
    diffuseColor.rgb = mix( diffuseColor.rgb, layer.rgb, layer.a );
  }
#endif
if ( uGutter > 0.0 ) {
  float inward = sqrt( clamp( 7.0 * sheet.x / uFaceSize.x, 0.0, 1.0 ) );
  diffuseColor.rgb *= mix( 1.0, mix( 0.6, 1.0, inward ), uShadows * uGutter );
}
if ( relief > 0.0 ) {
  if ( uInkRelief > 0.0 ) {
    vec3 grey = vec3( dot( diffuseColor.rgb, vec3( 0.2126, 0.7152, 0.0722 ) ) );
    vec3 lifted = ( grey + ( diffuseColor.rgb - grey ) * 1.3 ) * 1.05;
    diffuseColor.rgb = mix( diffuseColor.rgb, max( lifted, 0.0 ), 0.35 * relief );
  } else diffuseColor.rgb *= 1.0 - 0.14 * relief;
}
diffuseColor.rgb = mix( diffuseColor.rgb, max( ( ( diffuseColor.rgb - 0.5 ) * 1.22 + 0.5 ) * 0.93, 0.0 ), varnish );
`;

/**
 * slope is the change of height in metres from one pixel to the next; paper tooth and pressed ink
 * add up in it. The weights in TAPS sum to the 16 they are divided by. With the defaults an edge
 * is 0.00015 * (0.5 + 2.5 * 0.5) = 0.00026 metres wide, but at least 1.2 pixels. steepest caps the
 * ink's slope, so a hard edge can't tip the normal over. The last block tilts the normal by screen
 * derivatives and needs no tangents; uUnits scales metres to view units.
 */
const NORMAL = /* glsl */ `
float tooth = 0.00008 * uGrain * ( 0.05 * fine + 0.25 * broad + form ) * ( 1.0 - 0.9 * varnish ) * ( 1.0 - foiled );
vec2 slope = vec2( dFdx( tooth ), dFdy( tooth ) );
#ifdef PAPER_INK
float pressed = uInkMode < 2.5 ? uFx3.x * uInkRelief : uFx3.x;
if ( uInkMode > 1.5 && pressed != 0.0 ) {
  float edgeWidth = max( uFx3.y * ( 0.5 + 2.5 * uFx3.z ), 1.2 * footprint );
  vec2 r = edgeWidth / uFaceSize;
  vec2 faceX = dFdx( vFace );
  vec2 faceY = dFdy( vFace );
  vec2 rise = vec2( 0.0 );
  float here = 0.0;
  float shade = 0.0;
  // Here, a pixel aside, a pixel up, and five steps towards the light: what stands out shades what lies behind it.
  for ( int i = 0; i < 8; i ++ ) {
    vec2 at = vFace + ( i == 0 ? vec2( 0.0 ) : i == 1 ? faceX : i == 2 ? faceY : vec2( -0.72, 0.54 ) * r * float( i - 2 ) );
    float height = 0.0;
    for ( int j = 0; j < 9; j ++ ) height += inkAt( at + TAPS[ j ].xy * r ) * TAPS[ j ].z / 16.0;
    if ( i == 0 ) here = height;
    else if ( i == 1 ) rise.x = height - here;
    else if ( i == 2 ) rise.y = height - here;
    else shade = max( shade, ( height - here ) * sign( pressed ) - 0.15 * float( i - 2 ) );
  }
  float steepest = ( 1.9 - 1.3 * uFx3.z ) * footprint;
  slope += clamp( rise * pressed, -steepest, steepest );
  diffuseColor.rgb *= 1.0 - min( 0.32, abs( pressed ) * 1100.0 ) * clamp( shade, 0.0, 1.0 );
}
#endif
{
  vec3 alongX = dFdx( -vViewPosition );
  vec3 alongY = dFdy( -vViewPosition );
  vec3 r1 = cross( alongY, normal );
  vec3 r2 = cross( normal, alongX );
  float area = dot( alongX, r1 );
  vec3 rising = sign( area ) * ( slope.x * r1 + slope.y * r2 ) * uUnits;
  normal = normalize( abs( area ) * normal - rising );
}
`;

/**
 * Must stand before lights_physical_fragment, which copies colour, roughness and metalness into
 * the material: later changes to them would do nothing. The rainbow's phase depends on the normal,
 * so its hues move as the sheet turns. A shine of 0.35 gives foil a roughness of 0.5 - 0.38 * 0.35
 * = 0.367, before fibre and grazing add theirs.
 */
const BEFORE_LIGHT = /* glsl */ `
roughnessFactor = clamp( roughnessFactor + uGrain * 0.075 * fibre, 0.3, 1.0 );
float grazing = pow2( 1.0 - abs( dot( normal, normalize( vViewPosition ) ) ) );
float rainbowShare = 0.0;
if ( foiled > 0.0 ) {
  rainbowShare = max( uHolo * foil, holoStock ) / max( foiled, 0.0001 );
  float t = 2.4 * normal.x + 1.7 * normal.y + 1.1 * vFace.x + 0.7 * vFace.y + 0.15 * broad;
  vec3 rainbow = 0.5 + 0.5 * cos( 6.2831853 * ( t + vec3( 0.0, 0.33, 0.67 ) ) );
  vec3 metal = mix( uFoil, mix( vec3( 0.8, 0.81, 0.84 ), rainbow, 0.62 ), rainbowShare );
  float shine = holoStock > foil ? 0.5 : uFoilShine;
  diffuseColor.rgb = mix( diffuseColor.rgb, metal * mix( 0.65, 0.96, shine ), foiled );
  metalnessFactor = mix( metalnessFactor, 1.0, foiled );
  roughnessFactor = mix( roughnessFactor, clamp( mix( 0.5, 0.12, shine ) + 0.04 * fibre + 0.4 * grazing, 0.05, 1.0 ), foiled );
}
roughnessFactor = mix( roughnessFactor, 0.16 + 0.06 * fine + 0.18 * grazing, varnish );
`;

/**
 * Stands after the same chunk, since material gets its values there. Varnish replaces the
 * reflectance of what lies under it with 3.5 percent, rising to full at grazing angles.
 */
const AFTER_SURFACE = /* glsl */ `
material.specularColor = mix( material.specularColor, vec3( 0.035 ), varnish );
material.specularColorBlended = mix( material.specularColorBlended, vec3( 0.035 ), varnish );
material.specularF90 = mix( material.specularF90, 1.0, varnish );
`;

/**
 * Works on the finished sums in reflectedLight, so it follows lights_fragment_end. The glow at an
 * open edge is 1 there, 0.61 one uSpread inwards and 0.01 at three. The vector stands left of
 * viewMatrix, which turns the normal back into world space, where uKeyDir lives; the unperturbed
 * one keeps grain out of the shadow. Faces turned from the key light skip the lookups. Mirrored
 * light is dimmed just on holographic foil or stock.
 */
const AFTER_LIGHT = /* glsl */ `
#ifdef USE_ENVMAP
{
  // Light from behind shines through where a sheet ends.
  float halo = exp( -vOpenEdge * vOpenEdge / ( 2.0 * uSpread * uSpread ) );
  reflectedLight.indirectDiffuse += getIBLIrradiance( -geometryNormal ) * BRDF_Lambert( material.diffuseContribution ) * uScatter * uThin * 0.11 * halo;
}
#endif
if ( foiled > 0.0 ) {
  // The room has one large lamp, which flat foil mirrors evenly: bands of light make it shine as it turns.
  vec3 ray = reflect( -geometryViewDir, normal );
  float band = 0.5 + 0.5 * sin( 6.0 * ray.x + 8.0 * ray.y + 0.4 );
  vec3 mirrored = reflectedLight.indirectSpecular * mix( mix( 0.55, 1.7, band * band ), 1.0, rainbowShare );
  vec3 grey = vec3( dot( mirrored, vec3( 0.2126, 0.7152, 0.0722 ) ) );
  reflectedLight.indirectSpecular = mix( mirrored, max( 0.4 * mirrored, grey + ( mirrored - grey ) * mix( 2.1, 1.6, uFoilShine ) ), foiled );
}
#ifdef PAPER_SHADED
if ( uShadowOn * uShadows > 0.0 ) {
  vec3 facing = normalize( ( vec4( nonPerturbedNormal, 0.0 ) * viewMatrix ).xyz );
  float turned = uShadows * smoothstep( 0.12, 0.45, dot( facing, uKeyDir ) );
  float lit = turned > 0.0 ? litShare( vPlace, facing ) : 1.0;
  reflectedLight.indirectDiffuse *= mix( 1.0, lit, turned );
  reflectedLight.indirectSpecular *= mix( 1.0, mix( 1.0, lit, 0.8 * max( uHolo * foil, holoStock ) ), turned );
}
#endif
`;

/**
 * The chunk's place in the engine's text decides when a step runs, not the order here. uFill has
 * to join iblIrradiance before lights_fragment_end uses it up.
 */
const STEPS: readonly (readonly [chunk: string, added: string, isBefore?: boolean])[] = [
  ["color_fragment", COLOUR],
  ["normal_fragment_maps", NORMAL],
  ["lights_physical_fragment", BEFORE_LIGHT, true],
  ["lights_physical_fragment", AFTER_SURFACE],
  ["lights_fragment_maps", "iblIrradiance += PI * uFill;"],
  ["lights_fragment_end", AFTER_LIGHT],
];

/**
 * Keeps the include line in the result, so that a chunk can be used again, as STEPS does before
 * and after lights_physical_fragment.
 */
function insert(text: string, chunk: string, added: string, isBefore = false): string {
  const piece = `#include <${chunk}>`;
  // A missing chunk is reported, and the text comes back unchanged.
  if (!text.includes(piece)) console.error(`[velk] prints: the engine's shaders no longer hold "${piece}"`);
  // A function is passed because replace would read dollar signs in a plain string as patterns.
  return text.replace(piece, () => (isBefore ? `${added}\n${piece}` : `${piece}\n${added}`));
}

/** What only some prints need of the shader: it is worked out for each pixel, whatever comes of it. */
export interface PaperPasses {
  /**
   * Turns on the masks and the second layer. Pressed ink reads its mask 8 * 9 = 72 times for a
   * pixel in the normal step alone.
   */
  hasInk: boolean;
  /** Whether parts of the print can lie in the shadow of others. */
  isShaded: boolean;
}

/** Has a material look like printed stock, at any distance. */
export function patchPaperShader(
  material: MeshPhysicalMaterial,
  kind: string,
  { hasInk, isShaded }: PaperPasses,
  uniforms: PaperUniforms & ShadowUniforms,
): void {
  material.onBeforeCompile = (shader) => {
    // Hands over the holders themselves, not copies: a value that is set later reaches the program
    // without a new build.
    Object.assign(shader.uniforms, uniforms);
    shader.vertexShader = insert(insert(shader.vertexShader, "common", VERTEX_HEAD), "fog_vertex", VERTEX);
    let text = insert(shader.fragmentShader, "common", HEAD);
    for (const step of STEPS) text = insert(text, ...step);
    shader.fragmentShader = text;
  };
  const defines = { ...(hasInk && { PAPER_INK: "" }), ...(isShaded && { PAPER_SHADED: "" }) };
  // Keeps the defines that are there, among them STANDARD and PHYSICAL, on which the engine's
  // shader depends.
  material.defines = { ...material.defines, ...defines };
  // By default three takes the source text of onBeforeCompile as the key, which is the same for
  // each material patched here. Kind and passes tell the programs apart.
  material.customProgramCacheKey = () => ["velk-paper", kind, ...Object.keys(defines)].join("-");
}
