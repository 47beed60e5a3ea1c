/*
 * Describes how copies of a layer are laid out, through parameters alone and without shader or
 * image. Small conditions tie controls to the direction and delay, and the presets are changes to
 * one base record.
 */
import type { EffectDefinition, EffectParams } from "../registry/definition";
import { choice, number, presetsOver } from "../registry/params";

/**
 * Anything but "Across" counts as running down, even a missing direction, whereas runsAcross needs
 * an exact match. "Both" satisfies the two of them.
 */
const runsDown = ({ direction }: EffectParams) => direction !== "Across";
const runsAcross = ({ direction }: EffectParams) => direction === "Across" || direction === "Both";
/**
 * The order of copies matters only once they are delayed, so its control depends on this.
 */
const isDelayed = ({ delay }: EffectParams) => typeof delay === "number" && delay !== 0;
/**
 * Zero has its own label for a step; a gap of 0 is an ordinary distance and goes without.
 */
const step = { step: 1, unit: " px", zero: "Auto", isLength: true };
const gap = { step: 1, unit: " px", isLength: true };

/**
 * Column changes nothing here, while Brick sets both directions, gaps of 40 and an offset of 50.
 */
const COLUMN = {
  direction: "Down",
  stepX: 0,
  stepY: 0,
  gapX: 0,
  gapY: 0,
  offset: 0,
  delay: 0,
  order: "Down",
};

export const repeat: EffectDefinition = {
  key: "repeat",
  label: "Repeat",
  group: "Repeat",
  description:
    "Draws the layer again and again, down, across or both — motion repeats with it, so a move of one step loops",
  fragment: "",
  image: null,
  repeat: true,
  params: [
    choice("direction", "Direction", ["Down", "Across", "Both"]),
    number("stepY", "Step down", [0, 4000], null, { ...step, when: runsDown }),
    number("stepX", "Step across", [0, 4000], null, { ...step, when: runsAcross }),
    number("gapY", "Gap down", [-500, 1000], null, { ...gap, when: runsDown }),
    number("gapX", "Gap across", [-500, 1000], null, { ...gap, when: runsAcross }),
    number("offset", "Offset", [-100, 100], null, { step: 1, unit: "%" }),
    number("delay", "Delay", [0, 2], null, { step: 0.01, unit: " s" }),
    choice("order", "Order", ["Down", "Up", "Right", "Left", "Diagonal", "Outward"], { when: isDelayed }),
  ],
  presets: presetsOver<typeof COLUMN>(COLUMN, {
    Column: {},
    Row: { direction: "Across", gapX: 40 },
    Tile: { direction: "Both", gapX: 40, gapY: 40 },
    Brick: { direction: "Both", gapX: 40, gapY: 40, offset: 50 },
    Cascade: { delay: 0.1, order: "Down" },
  }),
};
