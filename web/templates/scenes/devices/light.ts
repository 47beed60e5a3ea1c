import {
  AdditiveBlending,
  Color,
  DataTexture,
  DoubleSide,
  FloatType,
  LinearFilter,
  Mesh,
  MeshBasicMaterial,
  PlaneGeometry,
  PMREMGenerator,
  Scene,
  type Texture,
  Vector3,
  type WebGLRenderer,
  WebGLRenderTarget,
} from "three";
import { countsWhole, rendererLife } from "../renderer";
import { copyPass, runPass } from "./passes";

/**
 * What a device mirrors: a dark room with a bright panel behind it, two dim ones at its sides and, for some, a key
 * light. It turns with the camera, so that edges shine and the front stays quiet from wherever one looks.
 */
export interface BodyLight {
  /** The grey all around: enough that one sees what colour a device has. */
  frontFill: number;
  rearPower: number;
  rearSize: number;
  /** Height by width. */
  rearHeightRatio?: number;
  rearDistance: number;
  rearY?: number;
  /** The share of a panel's radius over which it fades. */
  feather: number;
  sideFill: number;
  key?: { power: number; size: number; at: readonly [x: number, y: number, z: number] };
}

/** A soft lamp above the camera draws across flat backs, a wall behind and two lamps beside draw the edges. */
const BODY_LIGHT: BodyLight = {
  frontFill: 0.45,
  rearPower: 6,
  rearSize: 3.6,
  rearDistance: 1,
  feather: 0.7,
  sideFill: 1.2,
  key: { power: 13, size: 3, at: [-1, 1.8, 2.4] },
};
/** On a backdrop that is nearly black. */
const BODY_LIGHT_NOIR: BodyLight = {
  ...BODY_LIGHT,
  rearPower: 3.5,
  key: { power: 8, size: 3, at: [-0.8, 2, 2.2] },
};

const DISC_SIDE = 128;

/** White in the middle, fading to black at the rim. */
function createFeatheredDiscTexture(feather: number): DataTexture {
  const pixels = new Uint8Array(DISC_SIDE ** 2 * 4);
  const across = (index: number) => ((index + 0.5) / DISC_SIDE) * 2 - 1;
  for (let at = 0; at < DISC_SIDE ** 2; at++) {
    const away = Math.hypot(across(at % DISC_SIDE), across(Math.floor(at / DISC_SIDE)));
    const share = Math.min(1, Math.max(0, (1 - away) / Math.max(0.002, feather)));
    pixels.fill(Math.round(255 * share * share * (3 - 2 * share)), at * 4, at * 4 + 3);
    pixels[at * 4 + 3] = 255;
  }
  const disc = new DataTexture(pixels, DISC_SIDE, DISC_SIDE);
  disc.minFilter = disc.magFilter = LinearFilter;
  disc.needsUpdate = true;
  return disc;
}

function buildBodyLightScene(light: BodyLight): Scene {
  const scene = new Scene();
  scene.background = new Color(light.frontFill, light.frontFill, light.frontFill);
  const map = createFeatheredDiscTexture(light.feather);
  const panel = (size: number, power: number, at: readonly number[], ratio = 1) => {
    // Lenses would show the dark corners of panels that hide what lies behind them.
    const material = new MeshBasicMaterial({
      map,
      side: DoubleSide,
      toneMapped: false,
      transparent: true,
      blending: AdditiveBlending,
      depthWrite: false,
    });
    material.color.setRGB(power, power, power);
    const mesh = new Mesh(new PlaneGeometry(size, size * ratio), material);
    mesh.position.set(at[0], at[1], at[2]);
    mesh.lookAt(0, 0, 0);
    scene.add(mesh);
  };
  const { rearSize, rearPower, rearY = 0, rearDistance, sideFill, key } = light;
  panel(rearSize, rearPower, [0, rearY, -rearDistance], light.rearHeightRatio);
  panel(3, sideFill, [-2, 0, -0.25]);
  panel(3, 0.7 * sideFill, [2, 0, -0.25]);
  if (key) panel(key.size, key.power, key.at);
  return scene;
}

const GOLDEN = (1 + Math.sqrt(5)) / 2;
const POLES = [
  [1, 1, 1],
  [-1, 1, 1],
  [1, 1, -1],
  [-1, 1, -1],
  [0, GOLDEN, 1 / GOLDEN],
  [0, GOLDEN, -1 / GOLDEN],
  [1 / GOLDEN, 0, GOLDEN],
  [-1 / GOLDEN, 0, GOLDEN],
  [GOLDEN, 1 / GOLDEN, 0],
  [-GOLDEN, 1 / GOLDEN, 0],
].map((axis) => new Vector3(...axis).normalize());

/** What the engine's generator has inside. */
interface Prefilter {
  _renderer: WebGLRenderer;
  _sigmas: number[];
  _lodMeshes: unknown[];
  _blur(target: WebGLRenderTarget, from: number, to: number, sigma: number, pole: Vector3): void;
  _applyPMREM(target: WebGLRenderTarget): void;
}

/** Has rough surfaces see the room evenly blurred, as studio light falls, rather than with hot middles. */
function patchPrefilterBlur(generator: PMREMGenerator): void {
  const prefilter = generator as unknown as Prefilter;
  if (typeof prefilter._blur !== "function" || typeof prefilter._applyPMREM !== "function") {
    console.error("[velk] mockups: the engine blurs surroundings in another way now");
    return;
  }
  prefilter._applyPMREM = (target) => {
    const { _renderer: renderer, _sigmas: sigmas } = prefilter;
    const { autoClear } = renderer;
    renderer.autoClear = false;
    for (let level = 1; level < prefilter._lodMeshes.length; level++) {
      const sigma = Math.sqrt(sigmas[level] ** 2 - sigmas[level - 1] ** 2);
      prefilter._blur(target, level - 1, level, sigma, POLES[(level - 1) % POLES.length]);
    }
    renderer.autoClear = autoClear;
  };
}

function inWholeFloats(renderer: WebGLRenderer, made: WebGLRenderTarget): WebGLRenderTarget {
  const { width, height, texture } = made;
  const whole = new WebGLRenderTarget(width, height, { type: FloatType, depthBuffer: false });
  whole.texture.mapping = texture.mapping;
  const copy = copyPass();
  copy.uniforms.source.value = texture;
  runPass(renderer, copy, whole);
  copy.dispose();
  made.dispose();
  return whole;
}

let known = { life: -1, targets: new Map<BodyLight, WebGLRenderTarget>() };

/** The light around a device. */
export const bodyEnvironmentFor = (renderer: WebGLRenderer, isNoir: boolean): Texture =>
  environmentMapFor(renderer, isNoir ? BODY_LIGHT_NOIR : BODY_LIGHT);

/** A room with its lights, made once for all that stand in it. */
export function environmentMapFor(renderer: WebGLRenderer, light: BodyLight): Texture {
  if (known.life !== rendererLife()) known = { life: rendererLife(), targets: new Map() };
  let target = known.targets.get(light);
  if (!target) {
    const scene = buildBodyLightScene(light);
    const generator = new PMREMGenerator(renderer);
    patchPrefilterBlur(generator);
    target = generator.fromScene(scene, 0, 0.05, 20);
    if (countsWhole(renderer)) target = inWholeFloats(renderer, target);
    generator.dispose();
    scene.traverse((object) => {
      if (!(object instanceof Mesh)) return;
      object.geometry.dispose();
      object.material.map.dispose();
      object.material.dispose();
    });
    known.targets.set(light, target);
  }
  return target.texture;
}
