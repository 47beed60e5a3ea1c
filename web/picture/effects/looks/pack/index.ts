/*
 * Fills the layer with circles sized by the picture and draws a mark for each. For a frame,
 * wholeLayer turns the settings into pixels, packLayer packs anew or leads the last packing on,
 * and renderPack draws the flattened result. The state map holds the last packing, so a moving
 * picture keeps its circles for as long as the settings that shaped them stay the same.
 */
import { seededRandom } from "@ground/basics";
import type { EffectParams } from "../../registry/definition";
import { choice, color, number, shownWhile, toggle, whileIs } from "../../registry/params";
import { drawnLook, type LookStage } from "../kit/look";
import { createMarker, SHAPE_MARK_DEFAULTS, SHAPE_MARK_PARAMS } from "../kit/shape-marks";
import { boxContainer, roundContainer } from "./container";
import {
  flattenPackedCircles,
  type PackedCircle,
  type Packing,
  type PackLevel,
  packNested,
  updatePackedCircles,
} from "./packing";

const BASE = {
  container: "Rectangle",
  depth: 0,
  nestRatio: 0.42,
  parents: "Outline",
  sizeBy: "Signal",
  rMin: 2,
  rMax: 36,
  gap: 1.5,
  cut: 0.04,
  fill: 1,
  attempts: 8000,
  maxCount: 3000,
  margin: 0,
  seed: 7,
  frame: false,
  pMotion: "Persistent",
  pEase: 0.16,
  pDrift: 0.35,
  pSpawn: 220,
  ...SHAPE_MARK_DEFAULTS,
  paper: false,
  bg: "#0e0e10",
};

type Params = typeof BASE;

interface PackState {
  /** Circles packed under other settings don't live on. */
  key: string;
  /**
   * Its random generator and id counter go on from frame to frame, so new circles don't repeat old
   * ids.
   */
  packing: Packing;
  circles: PackedCircle[];
}

/**
 * Lengths in the settings are multiplied by the unit, so the packing grows with the layer. Lower
 * limits keep the container at least 6 pixels wide and high, however large the margin is, and the
 * largest radius half a pixel above the least, even when rMax is set below rMin.
 */
function wholeLayer({ params, unit, width, height }: LookStage<Params>): PackLevel {
  const margin = params.margin * unit;
  const least = Math.max(0.5, params.rMin * unit);
  const room = (length: number) => Math.max(6, length - 2 * margin);
  return {
    frame: { x: 0, y: 0, scale: 1 },
    container:
      params.container === "Circle"
        ? roundContainer(width / 2, height / 2, Math.max(6, Math.min(width, height) / 2 - margin))
        : boxContainer(margin, margin, room(width), room(height)),
    least,
    most: Math.max(least + 0.5, params.rMax * unit),
    gap: params.gap * unit,
    maxCount: params.maxCount,
    attempts: params.attempts,
    spawns: params.pSpawn,
  };
}

/**
 * Leads the last packing on if the picture moves and the key still fits. Otherwise it starts from
 * the seed, so drawing a still picture again gives the same circles.
 */
function packLayer(stage: LookStage<Params>, level: PackLevel): PackedCircle[] {
  const { params, field, state, animated, width, height } = stage;
  const { container, depth, nestRatio, sizeBy, seed, cut, margin } = params;
  const { least, most, gap, maxCount, attempts } = level;
  // Rounded, so that a change by a fraction of a pixel does not throw the packing away.
  const size = [Math.round(width), Math.round(height)];
  // Holds what decides where circles may lie and how large they are. Easing, push and spawn count
  // are left out: they steer how a packing moves on and may change while it lives.
  const key = [
    ...size,
    container,
    margin,
    least,
    most,
    gap,
    depth,
    nestRatio,
    sizeBy,
    seed,
    maxCount,
    attempts,
    cut,
  ].join("|");
  const last = state.get("packing") as PackState | undefined;
  if (animated && params.pMotion === "Persistent" && last?.key === key) {
    // The picture and the settings are replaced in the same object, while the generator, the id
    // counter and the area carry on.
    Object.assign(last.packing, { settings: params, field });
    last.circles = updatePackedCircles(last.packing, last.circles, level);
    return last.circles;
  }
  // A fresh generator and ids from 1 make the result depend on the settings and the picture alone.
  const packing = {
    settings: params,
    field,
    random: seededRandom(seed),
    nextId: 1,
    area: level.container.area,
  };
  const circles = packNested(packing, level);
  state.set("packing", { key, packing, circles } satisfies PackState);
  return circles;
}

/**
 * In pixels. Circles that are fading out or deeply nested can get smaller than this and are
 * skipped.
 */
const SMALLEST_DRAWN = 0.3;

function renderPack(stage: LookStage<Params>): void {
  const { ctx, params, unit, left, top } = stage;
  const level = wholeLayer(stage);
  const marker = createMarker(stage);
  // A parent comes before its kids, so they are drawn on top of a filled one.
  for (const circle of flattenPackedCircles(packLayer(stage, level))) {
    const { id, radius, kids } = circle;
    if (radius < SMALLEST_DRAWN) continue;
    // The id serves as index because it stays with a circle for life, while its place in the list
    // shifts as others go.
    const place = { ...circle, index: id };
    // A circle without kids gets a mark whatever the setting for parents is. With "Hide", parents
    // match neither branch and just their kids show. A fill of 0.9 draws a radius of 20 as 18.
    if (!kids.length || params.parents === "Fill") marker.mark({ ...place, radius: radius * params.fill });
    else if (params.parents === "Outline") marker.surround(place);
  }
  if (!params.frame) return;
  // The outline counts from the layer's corner, so the transform is set outright and does not
  // depend on what the marks left behind.
  ctx.setTransform(1, 0, 0, 1, left, top);
  ctx.globalAlpha = 0.45;
  ctx.strokeStyle = params.fg;
  ctx.lineWidth = unit;
  ctx.stroke(level.container.outline());
}

const isNested = ({ depth }: EffectParams) => Number(depth) > 0;
/**
 * Hides the settings that have no effect when each frame is packed anew.
 */
const isLiving = ({ pMotion }: EffectParams) => pMotion !== "Re-pack";

export const pack = drawnLook({
  key: "pack",
  label: "Pack",
  description:
    "Circles packed into the layer, sized by the picture — nested, pushed apart, breathing with video",
  base: BASE,
  draw: renderPack,
  params: [
    choice("container", "Container", ["Rectangle", "Circle"]),
    number("depth", "Nesting", [0, 3], null, { step: 1 }),
    ...shownWhile(isNested, [
      number("nestRatio", "Inner ratio", [0.15, 0.7]),
      choice("parents", "Parents", ["Outline", "Fill", "Hide"]),
    ]),
    choice("sizeBy", "Size by", ["Signal", "Inverse signal", "Random"]),
    number("rMin", "Min radius", [0.5, 20], null, { step: 0.5 }),
    number("rMax", "Max radius", [2, 220]),
    number("gap", "Gap", [0, 12], null, { step: 0.25 }),
    number("cut", "Cutoff", [0, 1]),
    number("fill", "Shape fill", [0.2, 1]),
    number("attempts", "Attempts", [500, 40000], null, { step: 500 }),
    number("maxCount", "Max count", [100, 20000], null, { step: 100 }),
    number("margin", "Margin", [0, 160]),
    number("seed", "Seed", [1, 99]),
    toggle("frame", "Container line"),
    choice("pMotion", "On video", ["Persistent", "Re-pack"]),
    ...shownWhile(isLiving, [
      number("pEase", "Easing", [0.02, 1]),
      number("pDrift", "Push apart", [0, 1]),
      number("pSpawn", "Spawn/frame", [0, 1500], null, { step: 10 }),
    ]),
    ...SHAPE_MARK_PARAMS,
    toggle("paper", "Paper on"),
    color("bg", "Paper", null, whileIs("paper", true)),
  ],
  presets: {
    "Bubble field": {
      container: "Rectangle",
      rMin: 1.5,
      rMax: 28,
      sizeBy: "Signal",
      colorBy: "Source colour",
      cut: 0.08,
    },
    Colony: {
      container: "Circle",
      depth: 2,
      rMax: 80,
      nestRatio: 0.4,
      parents: "Outline",
      attempts: 6000,
      cut: 0.02,
    },
    "Nested rings": {
      container: "Rectangle",
      depth: 2,
      rMax: 60,
      parents: "Outline",
      style: "Outline",
      strokeW: 1,
      cut: 0.03,
    },
    "Star field": {
      shape: "Star",
      shape2: "Spark",
      pick: "Random mix",
      rotBy: "Random",
      rMin: 1,
      rMax: 16,
      cut: 0.06,
    },
    "Inverse foam": { sizeBy: "Inverse signal", rMin: 1.5, rMax: 40, cut: 0, style: "Outline", strokeW: 1 },
    "Neon pack": { style: "Outline", strokeW: 1.4, colorBy: "Source colour", rMax: 40 },
    "Ink dots": { rMin: 1, rMax: 20, gap: 1, cut: 0.05, fill: 0.9 },
  },
});
