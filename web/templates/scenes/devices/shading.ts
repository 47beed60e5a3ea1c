/*
 * Extends the physical materials of three with extra shader steps, chosen by the features of a
 * surface. stepsOf writes those steps as GLSL when a material is patched, with feature strengths
 * as literals, and patchStudioShader splices them into the engine's text when three compiles the
 * program. Values that change from picture to picture travel as uniforms instead:
 * createStudioUniforms makes one set of objects, and updateStudioUniforms and setLipBoxes write
 * into them in place. Patched materials hold those same objects, so a new value reaches them
 * without another compile.
 */
import {
  type Camera,
  Matrix3,
  Matrix4,
  type MeshPhysicalMaterial,
  type Object3D,
  Quaternion,
  ShaderChunk,
  type Texture,
  Vector2,
  Vector3,
} from "three";
import type { DeviceClass } from "../rigs/rigs";
import { NOISE_DEVIATION, NOISE_MEAN, studioNoiseTexture } from "./textures";

/** What photographs show and a plain material doesn't. A number is the strength of a look. */
export interface SurfaceFeatures {
  /** Highlights on bevels stay fine instead of sparkling. */
  edge?: boolean;
  /** Surfaces that look away from the viewer are dimmer. */
  backGain?: boolean;
  /**
   * Noise shifts roughness and brightness by the position in the model, so the pattern stays put
   * when the device turns.
   */
  metalGrain?: boolean;
  /** Frosted glass over a colour. */
  glass?: boolean;
  /**
   * Only matters together with `glass`: the share of light from behind at the edge becomes 0.
   */
  noGlassEdge?: boolean;
  /** The rim where a pane turns is matt. */
  softEdge?: boolean;
  /** Darker where a frame turns in towards a key, and around the screen. */
  lip?: number;
  /**
   * The factor left of the light where a normal points in towards the model's z axis, at a z of
   * 0.002 or more. patchStudioShader drops it for anything but phones.
   */
  frontLip?: number;
  /**
   * The factor left of the light where a normal turns away from the device's x axis.
   */
  buttonRim?: number;
  /**
   * Highlights fade at grazing angles, and vanish when the device is seen from its side.
   */
  optic?: boolean;
  /**
   * A saturation rather than a brightness: 1 changes nothing, and more moves colours away from
   * grey.
   */
  opticSat?: number;
}

/**
 * The GLSL arrays, the loop over them and the vectors behind them take their length from here, so
 * they stay equal when it changes.
 */
const MAX_LIPS = 6;
const BACK_GAIN = 2 ** -0.5;
/**
 * The lowest value of two factors that are multiplied, one for the bend and one for the viewing
 * angle. A sharp bevel at a grazing angle therefore keeps 0.4 * 0.4 = 0.16 of its highlight.
 */
const EDGE_HIGHLIGHTS = 0.4;
/**
 * A function, so that the lower and upper corners get vectors of their own.
 */
const vectors = () => Array.from({ length: MAX_LIPS }, () => new Vector3());

/** What all surfaces of one device share. */
export function createStudioUniforms() {
  // Two effects start switched off: a uSaaVar of 0 skips the widening in antialiased, and a
  // laptopScreenGain of 0 skips the mirrored screen.
  return {
    uWorldToDevice: { value: new Matrix3() },
    uWorldToModel: { value: new Matrix4() },
    uBackAxisView: { value: new Vector3(0, 0, -1) },
    uSaaVar: { value: 0 },
    uLipMin: { value: vectors() },
    uLipMax: { value: vectors() },
    uLipCount: { value: 0 },
    studioBackGain: { value: BACK_GAIN },
    uEdgePx: { value: 1 },
    laptopScreenTexture: { value: null as Texture | null },
    laptopScreenCentre: { value: new Vector3() },
    laptopScreenU: { value: new Vector3(1, 0, 0) },
    laptopScreenV: { value: new Vector3(0, 1, 0) },
    laptopScreenNormal: { value: new Vector3(0, 0, 1) },
    laptopScreenSize: { value: new Vector2(1, 1) },
    laptopScreenUnit: { value: 1 },
    laptopScreenGain: { value: 0 },
    laptopScreenMaxLod: { value: 0 },
  };
}
export type StudioUniforms = ReturnType<typeof createStudioUniforms>;

/**
 * Scratch values, reused between calls and overwritten by them; nothing may hold on to them.
 */
const turn = new Quaternion();
const [ORIGIN, UNIT] = [new Vector3(), new Vector3(1, 1, 1)];
const front = new Vector3();

/** Brings the shared values to how a device now stands before the camera. `pixels` is the picture's longer side. */
export function updateStudioUniforms(
  uniforms: StudioUniforms,
  device: Object3D,
  camera: Camera,
  pixels: number,
  backGain = BACK_GAIN,
): void {
  uniforms.studioBackGain.value = backGain;
  // bendOf sums squared changes per pixel, which shrink with the square of the resolution. At 2400
  // pixels a bevel bends half as much per pixel, so the sum is a quarter and the factor 4 restores
  // it: bevels look the same at any size.
  uniforms.uEdgePx.value = (pixels / 1200) ** 2;
  // Reads matrixWorld as it stands, before getWorldQuaternion brings it up to date, so callers
  // must have updated the device first. The same goes for the camera's inverse matrix below.
  uniforms.uWorldToModel.value.copy(device.matrixWorld).invert();
  device.getWorldQuaternion(turn);
  front.set(0, 0, 1).applyQuaternion(turn);
  uniforms.uBackAxisView.value.copy(front).negate().transformDirection(camera.matrixWorldInverse);
  // invert() changes `turn` itself, so this has to follow the line that derives `front` from it.
  // Unit scale and no offset leave a pure rotation, which keeps normals at length 1.
  const toDevice = new Matrix4().compose(ORIGIN, turn.invert(), UNIT);
  uniforms.uWorldToDevice.value.setFromMatrix4(toDevice);
}

/** Where keys sit in the frame, in the model's own space. */
export function setLipBoxes(
  uniforms: StudioUniforms,
  boxes: readonly { min: Vector3; max: Vector3 }[],
): void {
  // Boxes past the sixth are ignored. With fewer boxes than before, old corners stay in the
  // arrays, and the count is what keeps the shader from using them.
  uniforms.uLipCount.value = Math.min(MAX_LIPS, boxes.length);
  for (const [index, { min, max }] of boxes.slice(0, MAX_LIPS).entries()) {
    uniforms.uLipMin.value[index].copy(min);
    uniforms.uLipMax.value[index].copy(max);
  }
}

const VARYINGS = /* glsl */ `
varying vec3 vDeviceNormal;
varying vec3 vModelPosition;
`;

/**
 * Undoing the device's turn gives a normal that depends on the part and not on the pose, so steps
 * can test for sides and back. The position likewise ends in the device's own units, with offsets
 * of parts inside it included.
 */
const VERTEX = /* glsl */ `
vDeviceNormal = uWorldToDevice * normalize( mat3( modelMatrix ) * objectNormal );
vModelPosition = ( uWorldToModel * modelMatrix * vec4( transformed, 1.0 ) ).xyz;
`;

/**
 * Shared by the fragment steps. The noise is centred on its mean and cut at three deviations, so
 * grain lies within 0.336 either way: colour varies by up to 8.4 percent and roughness by 0.027.
 * `widened` adds variance to the fourth power of roughness, which touches smooth surfaces most:
 * with 0.035 added, 0.5 becomes about 0.56, but 0.9 only about 0.91.
 */
const DECLARATIONS = /* glsl */ `
${VARYINGS}
uniform vec3 uBackAxisView;
uniform float uSaaVar;
uniform vec3 uLipMin[ ${MAX_LIPS} ];
uniform vec3 uLipMax[ ${MAX_LIPS} ];
uniform int uLipCount;
uniform float studioBackGain;
uniform float uEdgePx;
uniform sampler2D studioNoiseReference;

// The grain of metal, looked up from three sides; its repeats are 24 mm apart.
float referenceSurfaceNoise( vec3 position ) {
  vec3 weights = pow( abs( normalize( vDeviceNormal ) ), vec3( 4.0 ) );
  weights /= max( weights.x + weights.y + weights.z, 0.00001 );
  vec3 at = position / 0.024;
  float found = texture2D( studioNoiseReference, at.yz ).r * weights.x
    + texture2D( studioNoiseReference, at.xz ).r * weights.y
    + texture2D( studioNoiseReference, at.xy ).r * weights.z;
  return clamp( ( found - ${NOISE_MEAN} ) / ${NOISE_DEVIATION}, -3.0, 3.0 ) * 0.112;
}

float bendOf( vec3 surface ) {
  vec3 across = dFdx( surface );
  vec3 down = dFdy( surface );
  return dot( across, across ) + dot( down, down );
}

float widened( float roughness, float variance ) {
  return pow( min( pow4( roughness ) + variance, 1.0 ), 0.25 );
}
`;

/**
 * laptopScreenScale belongs to one material and arrives through `own`; the others are shared. The
 * reflection traces its ray in world space, so centre, axes, normal and size of the screen have to
 * be given in world space too.
 */
const LAPTOP_DECLARATIONS = /* glsl */ `
uniform sampler2D laptopScreenTexture;
uniform vec3 laptopScreenCentre;
uniform vec3 laptopScreenU;
uniform vec3 laptopScreenV;
uniform vec3 laptopScreenNormal;
uniform vec2 laptopScreenSize;
uniform float laptopScreenUnit;
uniform float laptopScreenGain;
uniform float laptopScreenMaxLod;
uniform float laptopScreenScale;
`;

/** The screen's picture, mirrored by what lies before it. */
const LAPTOP_REFLECTION = /* glsl */ `
if ( laptopScreenGain * laptopScreenScale > 0.0 ) {
  vec3 worldNormal = normalize( ( vec4( normal, 0.0 ) * viewMatrix ).xyz );
  vec3 fragment = cameraPosition - ( vec4( vViewPosition, 0.0 ) * viewMatrix ).xyz;
  vec3 ray = normalize( fragment - cameraPosition );
  vec3 mirrored = reflect( ray, worldNormal );
  float towards = dot( mirrored, laptopScreenNormal );
  float far = dot( laptopScreenCentre - fragment, laptopScreenNormal ) / ( abs( towards ) > 0.0001 ? towards : 1.0 );
  if ( abs( towards ) > 0.0001 && far > 0.002 * laptopScreenUnit && dot( worldNormal, -ray ) > 0.0 ) {
    vec3 hit = fragment + mirrored * far - laptopScreenCentre;
    vec2 at = vec2( dot( hit, laptopScreenU ), dot( hit, laptopScreenV ) ) / laptopScreenSize + 0.5;
    float spread = 0.03 + far * ( 0.10 + 0.9 * material.roughness ) / max( laptopScreenSize.x, laptopScreenSize.y );
    vec2 covered = smoothstep( -spread, spread, at ) * smoothstep( -spread, spread, 1.0 - at );
    float lod = min( laptopScreenMaxLod, clamp( log2( 1.0 + 900.0 * spread ), 0.0, 9.0 ) );
    vec3 picture = textureLod( laptopScreenTexture, clamp( at, 0.0, 1.0 ), lod ).rgb;
    float grazing = 0.04 + 0.96 * pow( 1.0 - max( dot( -ray, worldNormal ), 0.0 ), 5.0 );
    outgoingLight += picture * covered.x * covered.y
      * mix( vec3( grazing ), diffuseColor.rgb * 0.9 + 0.1, metalnessFactor )
      * laptopScreenGain * laptopScreenScale / ( 1.0 + 3.0 * material.roughness );
  }
}
`;

/**
 * GLSL ES doesn't turn whole numbers into floats, so a strength of 1 must be written as 1.0 or the
 * shader fails to compile.
 */
const num = (value: number) => (Number.isInteger(value) ? `${value}.0` : `${value}`);
/**
 * A strength of 0 counts as absent: the step is left out, and the light isn't multiplied by 0.
 */
const given = (condition: unknown, text: string) => (condition ? text : "");

/** The steps that a surface adds, in the order in which light is worked out. */
function stepsOf(features: SurfaceFeatures, isLaptop: boolean) {
  const { edge, glass, softEdge, noGlassEdge, optic, opticSat } = features;
  const { lip, frontLip, buttonRim, backGain, metalGrain } = features;
  // Grain changes roughnessFactor and diffuseColor, which the engine reads when it sets up
  // `material`; later changes to them would miss the lighting.
  const beforeLight = given(
    metalGrain,
    /* glsl */ `
float grain = referenceSurfaceNoise( vModelPosition );
roughnessFactor = clamp( roughnessFactor + 0.08 * grain, 0.04, 1.0 );
diffuseColor.rgb *= 1.0 + 0.25 * grain;
`,
  );
  // The matt rim comes before the bevels, so that widening starts from the raised roughness. A
  // normal with a z of 0.9 or less counts fully as rim: roughness is at least 0.82 and clearcoat
  // falls to 0.18 of its strength. From 0.995 up, nothing changes.
  const surface =
    given(
      glass,
      /* glsl */ `
float glassF0 = pow2( ( material.ior - 1.0 ) / ( material.ior + 1.0 ) );
material.clearcoatF0 = vec3( glassF0 );
`,
    ) +
    given(
      softEdge,
      /* glsl */ `
float rim = 1.0 - smoothstep( 0.90, 0.995, abs( normalize( vDeviceNormal ).z ) );
material.roughness = max( material.roughness, 0.82 * rim );
material.clearcoat *= mix( 1.0, 0.18, rim );
material.clearcoatRoughness = max( material.clearcoatRoughness, 0.60 * rim );
`,
    ) +
    given(
      edge,
      /* glsl */ `
float bend = bendOf( nonPerturbedNormal ) * uEdgePx;
float bendVariance = min( 0.2 * bend, 0.035 );
float edgeGain = mix( 1.0, ${EDGE_HIGHLIGHTS}, smoothstep( 0.01, 0.12, bend ) );
material.roughness = widened( material.roughness, bendVariance );
#ifdef USE_CLEARCOAT
  material.clearcoatRoughness = widened( material.clearcoatRoughness, bendVariance );
#endif
`,
    );
  // Light that enters frosted glass comes out tinted, and from behind at its edge.
  const surroundings = given(
    glass,
    /* glsl */ `
{
  float facing = saturate( dot( geometryNormal, geometryViewDir ) );
  float inside = sqrt( max( 0.0001, 1.0 - ( 1.0 - facing * facing ) / pow2( material.ior ) ) );
  vec3 absorbed = exp( -vec3( 0.36, 0.32, 0.29 ) * 2.0 * 0.39 / inside );
  float mirrored = glassF0 + ( 1.0 - glassF0 ) * pow( 1.0 - facing, 5.0 );
  vec3 scattered = getIBLIrradiance( normalize( geometryNormal - geometryViewDir * 0.28 * 0.7 ) );
  vec3 bent = transformDirectionByInverseViewMatrix( refract( -geometryViewDir, geometryNormal, 1.0 / material.ior ), viewMatrix );
  vec3 behind = PI * textureCubeUV( envMap, envMapRotation * bent, mix( 0.24, 0.88, 0.7 ) ).rgb * envMapIntensity;
  float atEdge = ${noGlassEdge ? "0.0" : "0.48 * pow( saturate( 1.0 - abs( normalize( vDeviceNormal ).z ) ), 1.35 )"};
  iblIrradiance = mix( iblIrradiance, mix( scattered, behind, atEdge ) * absorbed, 0.98 * ( 1.0 - mirrored ) );
}
`,
  );
  // `gain` is the name of a GLSL variable. Diffuse light is left alone, so a surface keeps its
  // colour while its shine fades.
  const scaleHighlights = (gain: string) => /* glsl */ `
reflectedLight.directSpecular *= ${gain};
reflectedLight.indirectSpecular *= ${gain};
`;
  // Clearcoat highlights are kept apart from reflectedLight by the engine, so they need scaling of
  // their own, and exist only where USE_CLEARCOAT is defined.
  const lit =
    given(
      edge,
      /* glsl */ `
float edgeLight = edgeGain * mix( ${EDGE_HIGHLIGHTS}, 1.0, smoothstep( 0.08, 0.55, abs( dot( normal, geometryViewDir ) ) ) );
${scaleHighlights("edgeLight")}
#ifdef USE_CLEARCOAT
  clearcoatSpecularDirect *= edgeLight;
  clearcoatSpecularIndirect *= edgeLight;
#endif
`,
    ) +
    given(
      optic,
      /* glsl */ `
float opticLight = mix( 0.38, 1.0, smoothstep( 0.18, 0.72, abs( dot( normal, geometryViewDir ) ) ) )
  * smoothstep( 0.03, 0.30, abs( dot( normalize( uBackAxisView ), geometryViewDir ) ) );
${scaleHighlights("opticLight")}
`,
    );
  // Order matters: the dimming factors come first, then saturation, and the mirrored screen is
  // added last so that neither alters it. Saturation can push a channel below zero, hence the max:
  // pure red at 1.65 gets a green of 0.2126 * (1 - 1.65) = -0.14, which becomes 0.
  const outgoing =
    given(
      lip || frontLip || buttonRim || backGain,
      "vec3 deviceNormal = normalize( vDeviceNormal );\nfloat sideways = 1.0 - abs( deviceNormal.x );\n",
    ) +
    given(
      lip,
      /* glsl */ `
float atKey = 0.0;
for ( int i = 0; i < ${MAX_LIPS}; i ++ ) {
  vec3 room = vec3( 0.0015, 0.0006, 0.0006 );
  vec3 within = step( uLipMin[ i ] - room, vModelPosition ) * step( vModelPosition, uLipMax[ i ] + room );
  if ( i < uLipCount ) atKey = max( atKey, within.x * within.y * within.z );
}
outgoingLight *= mix( 1.0, ${num(lip ?? 1)}, atKey * smoothstep( 0.003, 0.03, sideways ) );
`,
    ) +
    given(
      frontLip,
      /* glsl */ `
float inward = length( deviceNormal.xy ) > 0.05 && length( vModelPosition.xy ) > 0.001
  ? -dot( normalize( deviceNormal.xy ), normalize( vModelPosition.xy ) ) : 0.0;
outgoingLight *= mix( 1.0, ${num(frontLip ?? 1)}, smoothstep( 0.1, 0.5, inward ) * step( 0.002, vModelPosition.z ) );
`,
    ) +
    given(
      buttonRim,
      `outgoingLight *= mix( 1.0, ${num(buttonRim ?? 1)}, smoothstep( 0.002, 0.02, sideways ) );\n`,
    ) +
    given(
      backGain,
      "outgoingLight *= mix( 1.0, studioBackGain, smoothstep( 0.15, 0.8, -deviceNormal.z ) );\n",
    ) +
    given(
      opticSat,
      `outgoingLight = max( mix( vec3( dot( outgoingLight, vec3( 0.2126, 0.7152, 0.0722 ) ) ), outgoingLight, ${num(opticSat ?? 1)} ), 0.0 );\n`,
    ) +
    given(isLaptop, LAPTOP_REFLECTION);
  // The pieces depend on each other: `surroundings` uses glassF0 and `lit` uses edgeGain, both
  // declared in `surface`, so that one must be inserted ahead of them in the same function.
  return { beforeLight, surface, surroundings, lit, outgoing };
}

/** Replaces a piece of the engine's shaders, and tells when it is no longer there. */
function spliced(text: string, piece: string, by: string): string {
  if (!text.includes(piece)) {
    console.error(`[velk] mockups: the engine's shaders no longer hold "${piece.trim()}"`);
    return text;
  }
  // A function as the replacement keeps `$` signs in the GLSL from being read as patterns. Only
  // the first occurrence is replaced.
  return text.replace(piece, () => by);
}

const include = (chunk: string) => `#include <${chunk}>`;

/** Films spread highlights that would otherwise flicker between samples. */
const antialiased = (text: string, what: string) =>
  spliced(
    text,
    `${what} = min( ${what}, 1.0 );`,
    `if ( uSaaVar > 0.0 ) ${what} = widened( ${what}, min( 2.0 * uSaaVar * bendOf( nonPerturbedNormal ), 0.18 ) );
${what} = min( ${what}, 1.0 );`,
  );

/** Gives a material the looks of its surface. */
export function patchStudioShader(
  material: MeshPhysicalMaterial,
  family: string,
  features: SurfaceFeatures,
  uniforms: StudioUniforms,
  deviceClass: DeviceClass,
  own: Record<string, { value: unknown }> = {},
): void {
  const isLaptop = deviceClass === "laptop";
  // Satin, for example, asks for both lips, and on a tablet keeps just `lip`.
  const shown = deviceClass === "phone" ? features : { ...features, frontLip: undefined };
  const steps = stepsOf(shown, isLaptop);
  material.onBeforeCompile = (shader) => {
    // Assigns the uniform objects themselves, not copies: later updates write to their values and
    // have to be seen here. `own` wins over a shared uniform of the same name.
    Object.assign(shader.uniforms, uniforms, own, { studioNoiseReference: { value: studioNoiseTexture() } });
    const after = (text: string, chunk: string, added: string) =>
      spliced(text, include(chunk), `${include(chunk)}\n${added}`);
    shader.vertexShader = after(
      spliced(
        shader.vertexShader,
        "void main() {",
        `${VARYINGS}uniform mat3 uWorldToDevice;\nuniform mat4 uWorldToModel;\nvoid main() {`,
      ),
      "project_vertex",
      VERTEX,
    );
    let text = shader.fragmentShader;
    text = spliced(
      text,
      "void main() {",
      `${DECLARATIONS}${isLaptop ? LAPTOP_DECLARATIONS : ""}void main() {`,
    );
    // Includes aren't resolved yet at this point, so a change inside a chunk means putting the
    // edited chunk in place of its include. At a roughness of 0.5 the factor becomes 0.25 where it
    // was 0.0625.
    text = spliced(
      text,
      include("envmap_physical_pars_fragment"),
      spliced(ShaderChunk.envmap_physical_pars_fragment, "pow4( roughness )", "pow2( roughness )"),
    );
    text = after(text, "metalnessmap_fragment", steps.beforeLight);
    // The chunk is edited twice, for the base layer and the clearcoat. The surface steps follow
    // it, since they work on the finished `material`.
    const physical = antialiased(ShaderChunk.lights_physical_fragment, "material.roughness");
    text = spliced(
      text,
      include("lights_physical_fragment"),
      antialiased(physical, "material.clearcoatRoughness") + steps.surface,
    );
    // Here iblIrradiance has been gathered but not yet used; lights_fragment_end spends it, so
    // tinted glass light has to be mixed in before.
    text = after(text, "lights_fragment_maps", steps.surroundings);
    text = after(text, "lights_fragment_end", steps.lit);
    // opaque_fragment copies outgoingLight into gl_FragColor, so the looks go before it. The cap
    // at 4 goes after it and bounds very bright highlights ahead of tone mapping.
    text = spliced(
      text,
      include("opaque_fragment"),
      `${steps.outgoing}${include("opaque_fragment")}
gl_FragColor.rgb = min( gl_FragColor.rgb, vec3( 4.0 ) );`,
    );
    shader.fragmentShader = text;
  };
  const kind = `${deviceClass === "phone" ? "" : "nolip-"}${isLaptop ? "mirror-" : ""}`;
  // three shares a program between materials with equal keys, so whatever changes the GLSL text
  // must show up here. Satin on a laptop gives "velk-studio-satin-nolip-mirror-nocc". Features
  // aren't part of the key: one family name must always stand for the same features.
  material.customProgramCacheKey = () =>
    `velk-studio-${family}-${kind}${material.clearcoat > 0 ? "cc" : "nocc"}`;
}
