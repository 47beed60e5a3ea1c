import type { EditorWorld } from "@document/world/core";

/** What a pass draws with. Sizes of the display are given in CSS pixels and multiplied by `resolution`. */
export interface HudFrame {
  world: EditorWorld;
  context: CanvasRenderingContext2D;
  resolution: number;
}
export type HudPass = (frame: HudFrame) => void;

/** The places of the display, from the lowest to the topmost. Later regions also win the pointer. */
const PLACES = [
  "sceneEdges",
  "layoutGuides",
  "focusView",
  "snapLines",
  "hoverOutlines",
  "slotHover",
  "slotOutlines",
  "slotBadges",
  "adjustmentTargets",
  "labels",
  "selection",
  "rotateRing",
  "sizeChip",
  "measurement",
  "connectors",
  "bentoGrid",
  "pathStarts",
  "textEdit",
  "pen",
  "pathEdit",
  "gradient",
  "marquee",
] as const;
export type HudPlace = (typeof PLACES)[number];

const passes = new Map<HudPlace, Set<HudPass>>(PLACES.map((place) => [place, new Set()]));

/** Adds drawing to the heads-up display; returns what takes it away. */
export function registerHudPass(place: HudPlace, pass: HudPass): () => void {
  const members = passes.get(place);
  members?.add(pass);
  return () => members?.delete(pass);
}

export function runHudPasses(frame: HudFrame): void {
  const { context } = frame;
  for (const members of passes.values()) {
    for (const pass of members) {
      context.save();
      try {
        context.setTransform(1, 0, 0, 1, 0, 0);
        pass(frame);
      } finally {
        context.restore();
      }
    }
  }
}

/** What the selection shows of itself while another feature works on it. */
export interface SelectionDisplay {
  frame: boolean;
  handles: boolean;
  sizeChip: boolean;
}

type DisplayRule = (world: EditorWorld) => Partial<SelectionDisplay> | null;
const displayRules = new Set<DisplayRule>();

/** A rule hides parts of the selection's display by answering false for them. */
export function registerSelectionDisplay(rule: DisplayRule): () => void {
  displayRules.add(rule);
  return () => displayRules.delete(rule);
}

export function selectionDisplay(world: EditorWorld): SelectionDisplay {
  const shown = world.hudMode !== "moving";
  const display = { frame: shown, handles: shown, sizeChip: shown };
  for (const rule of displayRules) {
    const hidden = rule(world);
    if (!hidden) continue;
    display.frame &&= hidden.frame !== false;
    display.handles &&= hidden.handles !== false;
    display.sizeChip &&= hidden.sizeChip !== false;
  }
  return display;
}
