/*
 * Builds scenes from a seed and measures how far two pictures of them differ. Layers are added
 * recursively, down to groups within groups, and get their place, shadow, filter, effects and mask
 * by chance, while a list of parts notes what was made under which id. `canvasAt` renders such a
 * scene live at a frame, and `strayPixels` compares two pictures. What is random comes from one
 * generator, so one more draw or another order changes what a seed stands for.
 */
import { addClip, addScene, animate, type Stage } from "@canvas/offline/testing";
import { runFrameSystem } from "@document/loop";
import { addTextAnimation, TEXT_ANIMATION_PRESETS } from "@document/text-animator";
import { refreshLocalTimes } from "@document/time";
import {
  appendChild,
  attachComponent,
  createEntity,
  EffectType,
  GeometryKind,
  MaskModeCode,
  setComponent,
} from "@document/world/core";
import { seededRandom } from "@ground/basics";
import {
  addShaderEffect,
  type EffectParams,
  getEffectByKey,
  getEffectRenderer,
  setAdjustmentTargets,
  writeEffectParams,
} from "@picture/effects";
import { addText } from "@picture/text/testing";

/** Scenes of all that a person can put together, for comparing films with the canvas. */

export const SIZE = { width: 240, height: 160 };
const LENGTH = 30;
/**
 * Fills a box of 100 by 100, the size that is given along with it where a text runs on it.
 */
const CIRCLE = "M0 50 C0 22 22 0 50 0 C78 0 100 22 100 50 C100 78 78 100 50 100 C22 100 0 78 0 50 Z";

const EFFECTS: Record<string, () => EffectParams> = {
  vignette: () => ({ amount: 0.8, color: "#ff0000" }),
  glow: () => ({}),
  "chromatic-aberration": () => ({}),
  "lens-distortion": () => ({}),
  "edge-blur": () => ({}),
};

/** What was put into a scene, for telling failures apart. */
export interface RandomScene {
  scene: number;
  parts: string[];
}

export async function addRandomScene({ world }: Stage, seed: number): Promise<RandomScene> {
  const random = seededRandom(seed);
  // Both ends are included, but rounding gives them half the share of the others: `between(0, 2)`
  // is 1 half of the time.
  const between = (from: number, to: number) => Math.round(from + random() * (to - from));
  const chance = (share: number) => random() < share;
  const pick = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)]!;
  const colour = () => Math.floor(random() * 0xffffff);
  const parts: string[] = [];
  const { components: c } = world;

  async function addEffect(layer: number, key: string, params: EffectParams): Promise<void> {
    // The layer has only just been made or changed, so its motion, text and box are brought up to
    // date before an effect is put on it.
    runFrameSystem(world, "motion");
    runFrameSystem(world, "velkTextMeasure");
    runFrameSystem(world, "transform");
    const definition = getEffectByKey(key)!;
    const effect = addShaderEffect(world, layer, definition);
    // The size that the new effect holds is read back, as the preset's values could replace it. It
    // goes over the preset, and the caller's own values go over both.
    const { refSize } = world.components.Shader.uniforms[effect] ?? {};
    writeEffectParams(world, effect, definition, {
      ...definition.presets[0]!.params,
      ...(typeof refSize === "number" && { refSize }),
      ...params,
    });
    if (definition.fragment) await getEffectRenderer()!.prepare(definition);
    parts.push(`${key}@${layer}`);
  }

  function addShadow(layer: number): void {
    const shadow = createEntity(world);
    attachComponent(world, shadow, c.Shadow);
    setComponent(world, shadow, c.Color, colour());
    setComponent(world, shadow, c.Offset, { x: between(-12, 12), y: between(-12, 12) });
    setComponent(world, shadow, c.Blur, between(0, 8));
    appendChild(world, shadow, layer);
    parts.push(`shadow@${layer}`);
  }

  function addFilter(layer: number): void {
    const effect = createEntity(world);
    // Type and value are drawn as a pair, since a value suits only its type: 120 belongs to the
    // hue, 6 to the blur.
    const [type, value] = pick([
      [EffectType.LAYER_BLUR, 6],
      [EffectType.INVERT, 1],
      [EffectType.BACKGROUND_BLUR, 12],
      [EffectType.HUE_ROTATION, 120],
    ] as const);
    setComponent(world, effect, c.Effect, { type, value });
    appendChild(world, effect, layer);
    parts.push(`filter ${type}@${layer}`);
  }

  function place(layer: number): void {
    // `chance` draws a number even when it fails, but the draws within a branch happen only when
    // it succeeds. Changing a share can therefore shift all that follows for a seed.
    if (chance(0.3)) setComponent(world, layer, c.Rotation, between(-60, 60));
    if (chance(0.2)) setComponent(world, layer, c.Scale, { x: 0.5 + random(), y: 0.5 + random() });
    if (chance(0.3)) animate(world, layer, "position.x", { 0: between(0, 120), [LENGTH]: between(0, 160) });
    if (chance(0.2)) animate(world, layer, "rotation", { 0: 0, [LENGTH]: between(-90, 90) });
    if (chance(0.2)) setComponent(world, layer, c.Appearance, { opacity: 0.3 + 0.7 * random() });
  }

  function addWords(parent: number): number {
    const isOnPath = chance(0.35);
    const text = addText(world, pick(["Hello", "Three words here", "12,345", "Ägypten"]), {
      x: between(0, 140),
      y: between(0, 100),
      fontSize: between(14, 34),
      color: colour(),
      parent,
      ...(isOnPath && { box: { width: between(40, 100), height: between(40, 100) } }),
    });
    if (isOnPath) {
      const path = { paths: [{ d: CIRCLE }], w: 100, h: 100 };
      setComponent(world, text, c.TextPath, { path, start: random(), offset: 0 });
      parts.push(`path text ${text}`);
    } else parts.push(`text ${text}`);
    if (chance(0.3)) setComponent(world, text, c.TextStyle, { textDecoration: 1 });
    if (chance(0.5)) {
      const preset = pick(TEXT_ANIMATION_PRESETS);
      addTextAnimation(world, text, preset, pick(["in", "out"] as const));
      parts.push(`animation ${preset.id}@${text}`);
    }
    return text;
  }

  function addFigure(parent: number): number {
    const kind = pick([GeometryKind.RECT, GeometryKind.ELLIPSE]);
    const from = chance(0.2) ? between(0, 10) : 0;
    // A figure may have neither fill nor stroke (0.15 * 0.7, about one in ten), so some show
    // nothing by themselves.
    const layer = addClip(
      world,
      parent,
      {
        ...{
          kind,
          x: between(-10, 160),
          y: between(-10, 110),
          width: between(15, 90),
          height: between(15, 70),
        },
        ...(chance(0.85) && { fill: colour() }),
        ...(chance(0.3) && { stroke: { color: colour(), width: between(1, 10), align: between(0, 2) } }),
      },
      from,
      LENGTH,
    );
    parts.push(`shape ${layer}`);
    return layer;
  }

  function addGroup(parent: number, depth: number): Promise<number> {
    const group = createEntity(world);
    attachComponent(world, group, c.Group);
    appendChild(world, group, parent);
    parts.push(`group ${group}`);
    return fill(group, between(1, 3), depth + 1).then(() => group);
  }

  async function addNested(parent: number, depth: number): Promise<number> {
    const nested = addScene(world, { width: 120, height: 80, fill: colour(), length: 20 });
    // It begins by frame 8 and lasts 20, so it is over by frame 28, before the scene of 30 frames
    // ends.
    setComponent(world, nested, c.Delay, between(0, 8));
    setComponent(world, nested, c.Position, { x: between(0, 100), y: between(0, 60) });
    appendChild(world, nested, parent);
    parts.push(`nested ${nested}`);
    await fill(nested, 2, depth + 1);
    return nested;
  }

  async function addLayer(parent: number, depth: number): Promise<number> {
    // One roll decides. At depth 0, groups take it up to 0.2, nested scenes up to 0.3, words up to
    // 0.6 and figures the rest. At depth 1 the share of the nested scenes goes to the words, and
    // at depth 2 that of the groups does too, which ends the recursion.
    const roll = random();
    if (depth < 2 && roll < 0.2) return addGroup(parent, depth);
    if (depth < 1 && roll < 0.3) return addNested(parent, depth);
    return roll < 0.6 ? addWords(parent) : addFigure(parent);
  }

  async function fill(parent: number, count: number, depth: number): Promise<number[]> {
    const layers: number[] = [];
    // Layers are built one after another: built at once, they would take their draws from the
    // shared generator in mixed order.
    for (let at = 0; at < count; at++) {
      const layer = await addLayer(parent, depth);
      layers.push(layer);
      // Placed before any effect is added, as `addEffect` works out the layer's transform first.
      place(layer);
      if (chance(0.2)) addShadow(layer);
      if (chance(0.12)) addFilter(layer);
      if (chance(0.15)) {
        const key = pick(Object.keys(EFFECTS));
        await addEffect(layer, key, EFFECTS[key]!());
      }
      if (chance(0.12)) {
        const turn = { rotateX: between(-50, 50), rotateY: between(-50, 50), perspective: between(0, 60) };
        await addEffect(layer, "transform-3d", turn);
      }
      if (chance(0.08)) {
        const steps = {
          direction: pick(["Down", "Across", "Both"]),
          gapX: 12,
          gapY: 12,
          delay: pick([0, 0.1]),
        };
        await addEffect(layer, "repeat", steps);
      }
      if (chance(0.1)) {
        // The mask is a figure within the layer it belongs to, and isn't in the returned list. It
        // appears in `parts` twice, as a shape and as a mask.
        const mask = addFigure(layer);
        attachComponent(world, mask, c.IsMask);
        if (chance(0.5)) setComponent(world, mask, c.MaskMode, MaskModeCode.ALPHA);
        parts.push(`mask ${mask}@${layer}`);
      }
    }
    return layers;
  }

  const scene = addScene(world, { ...SIZE, fill: 0xf4f4f4, length: LENGTH });
  const layers = await fill(scene, between(2, 5), 0);
  if (chance(0.3)) {
    const adjustment = addClip(world, scene, { ...SIZE }, between(0, 10), between(20, LENGTH));
    attachComponent(world, adjustment, c.AdjustmentLayer);
    // At least two layers were made above, so there is one to pick.
    setAdjustmentTargets(world, adjustment, [pick(layers)]);
    await addEffect(adjustment, "vignette", { amount: 1, color: "#00ff00" });
    if (chance(0.4)) setComponent(world, adjustment, c.Rotation, 20);
  }
  return { scene, parts };
}

/** The canvas as it is with the playhead at a frame. */
export function canvasAt(stage: Stage, scene: number, frame: number): ImageData {
  const { world, canvas } = stage;
  const { Computed } = world.components;
  // Frames and seconds describe the same playhead, so they are set together, before the local
  // times are refreshed. Rendering comes last, as it draws what the systems before it worked out.
  Computed.localTime[scene] = frame;
  Computed.localTimeInSeconds[scene] = frame / world.frameRate;
  world.timestamp.now += 33;
  refreshLocalTimes(world);
  for (const name of ["motion", "velkTextMeasure", "transform"] as const) runFrameSystem(world, name);
  world.hitRegions = [];
  runFrameSystem(world, "render");
  return world.ctx!.getImageData(0, 0, canvas.width, canvas.height);
}

/** How many pixels of a picture are nowhere near their place in the other one. Soft edges may lie half a pixel beside. */
export function strayPixels(a: ImageData, b: ImageData, tolerance = 48): number {
  // Both pictures must have the same size, as the width of the first is used to find the pixels of
  // both.
  const { width, height } = a;
  const strays = (one: Uint8ClampedArray, other: Uint8ClampedArray) => {
    let count = 0;
    // The outermost pixels are left out, as they lack neighbours on one side.
    for (let y = 1; y < height - 1; y++) {
      for (let x = 1; x < width - 1; x++) {
        const at = 4 * (y * width + x);
        let isNear = false;
        for (let near = 0; near < 9 && !isNear; near++) {
          // Walks the 3 by 3 block around the pixel: 0 is above left, 4 the pixel itself, 5 the
          // one to its right.
          const there = at + 4 * (((near / 3) | 0) - 1) * width + 4 * ((near % 3) - 1);
          isNear = [0, 1, 2].every((part) => Math.abs(one[at + part]! - other[there + part]!) <= tolerance);
        }
        if (!isNear) count++;
      }
    }
    return count;
  };
  // Compared both ways: where only `b` has a line one pixel wide, each pixel of `a` still finds
  // its ground close by, and only the search from `b` notices the line. One difference may so
  // count twice.
  return strays(a.data, b.data) + strays(b.data, a.data);
}
