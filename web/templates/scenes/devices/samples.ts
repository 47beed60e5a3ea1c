import { hasGraphicsCard } from "@ground/page";
import {
  type Camera,
  OneFactor,
  OneMinusConstantAlphaFactor,
  type PerspectiveCamera,
  type Scene,
  type WebGLRenderer,
  type WebGLRenderTarget,
} from "three";
import { type Buffers, clear, fill, heldBuffers, makePlain, plainTarget, SCREEN_LAYER } from "./buffers";
import { withoutParts } from "./covered";
import { cutTo, seenPart, wholeOf } from "./part";
import { runPass } from "./passes";
import { screenLight } from "./screen";

export type SampleMode = "add" | "blend" | "direct" | "apart" | "screen";

/** Whether a sample works out its light for itself or for others, too, or takes that of the last one that did. */
export type SampleLight = "own" | "new" | "last";

/**
 * Takes a sample. "blend" keeps a mean of all so far, "add" a sum, "direct" shows this one alone. "apart" leaves the
 * light of the screen out of the body, so that later frames need only their "screen".
 */
export function accumulateStudioSample(
  renderer: WebGLRenderer,
  scene: Scene,
  camera: Camera,
  weight: number,
  mode: SampleMode,
  light: SampleLight = "own",
): void {
  const held = heldBuffers();
  if (!held) return;
  const { autoClear } = renderer;
  renderer.autoClear = false;
  renderer.setClearColor(0x000000, 0);
  const { add } = held.passes;
  add.uniforms.weight.value = weight;
  // Set back to 0, the constant may be the one before: three forgets it whenever something is drawn plainly.
  add.blendDst = mode === "blend" ? OneMinusConstantAlphaFactor : OneFactor;
  add.blendAlpha = weight;
  camera.layers.set(0);
  if (hasGraphicsCard()) takeSmoothSample(renderer, held, scene, camera, mode);
  else takePlainSample(renderer, held, scene, camera, mode, light);
  camera.layers.set(0);
  renderer.autoClear = autoClear;
}

function addTo(
  sum: WebGLRenderTarget,
  renderer: WebGLRenderer,
  held: Buffers,
  sample: WebGLRenderTarget,
): void {
  const { add } = held.passes;
  add.uniforms.source.value = sample.texture;
  fill(held, add, sample);
  runPass(renderer, add, sum);
}

/** Smooths edges within each sample: a graphics card does so in no time. */
function takeSmoothSample(
  renderer: WebGLRenderer,
  held: Buffers,
  scene: Scene,
  camera: Camera,
  mode: SampleMode,
): void {
  const { full, depthOnly } = held;
  held.isDirect = mode === "direct";
  const light = mode === "apart" || mode === "screen" ? 1 : 0;
  held.lacking.set(light, light, light, 0);
  held.part = wholeOf(held.frame);
  camera.layers.enable(SCREEN_LAYER);
  if (mode !== "screen") {
    clear(renderer, full.body, true);
    screenLight.value = mode === "apart" ? 0 : 1;
    renderer.render(scene, camera);
    screenLight.value = 1;
  }
  clear(renderer, full.screen, true);
  // The body covers the screen where it is in front of it.
  scene.overrideMaterial = depthOnly;
  renderer.render(scene, camera);
  scene.overrideMaterial = null;
  camera.layers.set(SCREEN_LAYER);
  renderer.render(scene, camera);
  if (held.isDirect) return;
  if (mode !== "screen") addTo(full.bodySum, renderer, held, full.body);
  addTo(full.screenSum, renderer, held, full.screen);
}

/**
 * A processor that imitates a graphics card takes longer to smooth edges than to draw twice as many samples without,
 * and much longer to work out light. Each pixel counts: the screen is drawn once, where the body was, whose depths tell
 * what covers it.
 */
function takePlainSample(
  renderer: WebGLRenderer,
  held: Buffers,
  scene: Scene,
  camera: Camera,
  mode: SampleMode,
  light: SampleLight,
): void {
  const { bodySum, screenSum } = held.full;
  const { litMaterial, frame, room } = held;
  const sample = plainTarget(held, mode === "apart" || mode === "screen");
  const part = seenPart(scene, camera, frame);
  held.part.union(part);
  for (const target of [sample, bodySum, screenSum]) cutTo(target.scissor, part);
  held.lacking.set(1, 1, 1, 1);
  const covered = (held.covered ??=
    mode === "screen" ? [] : held.coveredParts.find(renderer, scene, camera, frame));
  const drawBody = (target: WebGLRenderTarget) => {
    clear(renderer, target, true);
    withoutParts(covered, () => renderer.render(scene, camera));
  };
  if (mode !== "screen") {
    if (light === "new") {
      const lit = (held.lit ??= makePlain(held));
      cutTo(lit.scissor, part);
      drawBody(lit);
      litMaterial.remember(scene, camera, lit.texture, frame, room);
    }
    if (light === "own") drawBody(sample);
    else litMaterial.drawWith(scene, light === "new", () => drawBody(sample));
    addTo(bodySum, renderer, held, sample);
  }
  clear(renderer, sample);
  camera.layers.set(SCREEN_LAYER);
  renderer.render(scene, camera);
  addTo(screenSum, renderer, held, sample);
}

function radicalInverse(index: number, base: number): number {
  let [value, share] = [0, 1 / base];
  for (let rest = index; rest > 0; rest = Math.floor(rest / base), share /= base)
    value += (rest % base) * share;
  return value;
}

/** By how much of a pixel a sample lies aside. */
export const haltonJitter = (index: number): [x: number, y: number] => [
  (radicalInverse(index + 1, 2) + radicalInverse(index + 1, 5) - 1) * 0.75,
  (radicalInverse(index + 1, 3) + radicalInverse(index + 1, 7) - 1) * 0.75,
];

/**
 * Where the few samples lie that a processor takes: no two share an eighth of a pixel's width or height, and each second
 * one, which takes its light from the one before, lies right beside that, so that print stays sharp.
 */
export const SLOW_JITTER = [
  [3, 6],
  [2, 7],
  [4, 1],
  [5, 0],
  [0, 2],
  [1, 3],
  [7, 5],
  [6, 4],
].map((at) => at.map((eighth) => (eighth - 3.5) / 8));

/** Moves what a camera sees by parts of a pixel while something is drawn. */
export function withJitter(
  camera: PerspectiveCamera,
  { width, height }: { width: number; height: number },
  [x, y]: readonly number[],
  draw: () => void,
): void {
  camera.setViewOffset(width, height, x, y, width, height);
  draw();
  camera.clearViewOffset();
}
