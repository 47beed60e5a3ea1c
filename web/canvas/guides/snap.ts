/*
 * Turns the guides shown on a scene into positions for snapping. guideLines works in the frame's
 * own units, from 0 to its width and height; layoutGuideSnapTargets then carries each line through
 * the frame's matrix and pairs it with a point halfway along the other axis.
 */
import type { SnapCandidates } from "@canvas/snap";
import { type EditorWorld, hasComponent } from "@document/world/core";
import { cellLines, divisionLines, gridGuideAlpha, overlayScale } from "./draw";
import {
  guideMeasure,
  type LayoutGuide,
  type SceneGuideFrame,
  sceneGuideFrame,
  shownGuides,
} from "./entries";
import { PLATFORM_OVERLAYS } from "./overlays";

interface Lines {
  x: number[];
  y: number[];
}

function guideLines(guide: LayoutGuide, frame: SceneGuideFrame, resolution: number): Lines {
  const { width, height } = frame;
  const measure = (field: Parameters<typeof guideMeasure>[1]) => guideMeasure(guide, field);
  if (guide.type === "grid") {
    const size = measure("size");
    // A grid faded out at this resolution gives no lines, so nothing snaps to what can't be seen.
    if (gridGuideAlpha(frame, size, resolution) === 0) return { x: [], y: [] };
    // The far edge counts only when whole cells fill the length: 100 has a line at its end with
    // cells of 20, but not with 30.
    const lines = (length: number) => [
      0,
      ...cellLines(length, size),
      ...(length % size === 0 ? [length] : []),
    ];
    return { x: lines(width), y: lines(height) };
  }
  if (guide.type === "divisions") {
    return { x: divisionLines(width, measure("cols")), y: divisionLines(height, measure("rows")) };
  }
  if (guide.type === "center") return { x: [width / 2], y: [height / 2] };
  // The types not handled above end here. Without a known overlay the guide's own four measures
  // count, unscaled.
  const overlay = guide.overlay ? PLATFORM_OVERLAYS[guide.overlay] : null;
  const k = overlay ? overlayScale(overlay, frame) : 1;
  const inset = (side: "left" | "right" | "top" | "bottom") =>
    overlay ? overlay.margins[side] * k : measure(side);
  // Insets that meet or cross leave no lines: 60 from both sides of 100 would start at 60 and end
  // at 40.
  const between = (start: number, end: number) => (end > start ? [start, end] : []);
  return {
    x: between(inset("left"), width - inset("right")),
    y: between(inset("top"), height - inset("bottom")),
  };
}

/** Where layers of a frame can line up with its guides; null when there are none, or the frame is turned. */
export function layoutGuideSnapTargets(world: EditorWorld, scene: number): SnapCandidates | null {
  if (!hasComponent(world, scene, world.components.Scene)) return null;
  const guides = shownGuides(world, scene);
  const frame = guides.length ? sceneGuideFrame(world, scene) : null;
  if (!frame?.axisAligned) return null;
  const lines = guides.map((guide) => guideLines(guide, frame, world.resolution));
  // Scale and offset are enough, as turned frames have returned null above: with a = 2 and e = 100
  // a line at 50 lands on 200.
  const { a, d, e, f } = frame.mat;
  const middle = { x: (a * frame.width) / 2 + e, y: (d * frame.height) / 2 + f };
  const targets = {
    x: lines.flatMap(({ x }) =>
      x.map((at) => ({ value: a * at + e, point: { x: a * at + e, y: middle.y } })),
    ),
    y: lines.flatMap(({ y }) =>
      y.map((at) => ({ value: d * at + f, point: { x: middle.x, y: d * at + f } })),
    ),
  };
  return targets.x.length || targets.y.length ? targets : null;
}
