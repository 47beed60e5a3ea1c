/*
 * Paints the layout guides of each visible frame onto the canvas, once per HUD pass. For each
 * scene the shown guides are gathered, the frame is placed on screen and set as a clip, and each
 * guide then goes one of two ways: margins with a known platform overlay are painted as shading
 * and graphics, and the rest become thin lines. Positions are worked out in the frame's own units
 * and reach the canvas through the frame's matrix. Lines are mapped point by point, which keeps
 * their thickness in canvas pixels, while an overlay sets the matrix on the context.
 */
import { addQuad, type HudFrame, roundPixels } from "@canvas/hud";
import { noneOf, queryEntities } from "@document/world/core";
import { applyAffine, type Point, transformedRectQuad } from "@document/world/geometry";
import {
  guideMeasure,
  type LayoutGuide,
  OVERLAY_SHADE,
  type SceneGuideFrame,
  sceneGuideFrame,
  shownGuides,
} from "./entries";
import { PLATFORM_OVERLAYS, type PlatformOverlay, socialGraphic } from "./overlays";

/**
 * Along the longer side of a frame. With cells of 1 unit a frame 1920 wide would need 1920, so its
 * grid is left out.
 */
const MOST_CELLS = 1024;
/** Lines nearer than this on screen, in CSS pixels, are a haze and not drawn; they come in until `CLEAR`. */
const HAZE = 6;
const CLEAR = 14;

/** Positions of lines that part a length into equal cells, its ends left out. */
export function cellLines(length: number, cell: number): number[] {
  // The cell must be above 0, or the loop would not end; drawLines gets here only after
  // gridGuideAlpha has turned away sizes under 1.
  const lines: number[] = [];
  for (let at = cell; at < length; at += cell) lines.push(at);
  return lines;
}
export function divisionLines(length: number, count: number): number[] {
  // A count of 0 or less is taken as one part, which has no lines inside it; 900 in 3 parts gives
  // 300 and 600.
  const parts = Math.max(1, Math.round(count));
  return Array.from({ length: parts - 1 }, (_, at) => ((at + 1) * length) / parts);
}

/** How clearly a grid can be seen, from 0 to 1. */
export function gridGuideAlpha(frame: SceneGuideFrame, size: number, resolution: number): number {
  if (size < 1 || Math.max(frame.width, frame.height) / size > MOST_CELLS) return 0;
  // The distance between lines in CSS pixels: 60 units at scale 0.4 and resolution 2 are 12, which
  // gives (12 - 6) / (14 - 6) = 0.75.
  const spacing = (size * frame.scale) / resolution;
  return Math.min(1, Math.max(0, (spacing - HAZE) / (CLEAR - HAZE)));
}

/** The lines of a guide by where they cross the frame; margins end at each other. */
function guideSegments(guide: LayoutGuide, { width, height }: SceneGuideFrame): [Point, Point][] {
  const across = (xs: number[], top = 0, bottom = height): [Point, Point][] =>
    xs.map((x) => [
      { x, y: top },
      { x, y: bottom },
    ]);
  const down = (ys: number[], left = 0, right = width): [Point, Point][] =>
    ys.map((y) => [
      { x: left, y },
      { x: right, y },
    ]);
  const measure = (field: Parameters<typeof guideMeasure>[1]) => guideMeasure(guide, field);
  if (guide.type === "grid") {
    return [...across(cellLines(width, measure("size"))), ...down(cellLines(height, measure("size")))];
  }
  if (guide.type === "divisions") {
    return [
      ...across(divisionLines(width, measure("cols"))),
      ...down(divisionLines(height, measure("rows"))),
    ];
  }
  if (guide.type === "center") return [...across([width / 2]), ...down([height / 2])];
  const [left, right] = [measure("left"), width - measure("right")];
  const [top, bottom] = [measure("top"), height - measure("bottom")];
  // Margins that meet or cross leave no area between them, so nothing is drawn.
  if (right <= left || bottom <= top) return [];
  return [...across([left, right], top, bottom), ...down([top, bottom], left, right)];
}

/** Draws the guides of all frames, each within its own. */
export function drawLayoutGuides({ world, context, resolution }: HudFrame): void {
  const { Computed, Culled, Deleted, Hidden, LayoutGuides, Scene } = world.components;
  for (const scene of queryEntities(world, [Scene, LayoutGuides, noneOf(Deleted, Culled, Hidden)])) {
    const guides = shownGuides(world, scene).filter(({ opacity }) => opacity > 0);
    // The frame is worked out only if there is a guide to draw and the scene isn't invisible; it
    // is null for a scene without a size.
    const frame = guides.length && Computed.visibility[scene] !== 0 ? sceneGuideFrame(world, scene) : null;
    if (!frame) continue;
    // The clip can be undone only by the matching restore, which also takes back the width, colour
    // and alpha set for this frame's guides.
    context.save();
    context.beginPath();
    addQuad(context, transformedRectQuad(frame.mat, frame.width, frame.height));
    context.clip();
    context.lineWidth = roundPixels(1, resolution);
    for (const guide of guides) {
      // An overlay name without an entry falls through to drawLines, which shows the guide as
      // plain margins.
      const overlay = guide.type === "margins" && guide.overlay ? PLATFORM_OVERLAYS[guide.overlay] : null;
      if (overlay) drawOverlay(context, guide, overlay, frame);
      else drawLines(context, guide, frame, resolution);
    }
    context.restore();
  }
}

/**
 * Only the lower 24 bits count, and the padding keeps leading zeros: 0x00ff00 would otherwise come
 * out as "ff00".
 */
const cssColour = ({ color }: LayoutGuide): string => `#${(color & 0xffffff).toString(16).padStart(6, "0")}`;

function drawLines(
  context: CanvasRenderingContext2D,
  guide: LayoutGuide,
  frame: SceneGuideFrame,
  resolution: number,
): void {
  const clarity = guide.type === "grid" ? gridGuideAlpha(frame, guideMeasure(guide, "size"), resolution) : 1;
  if (clarity === 0) return;
  // An odd line between two pixels would be smeared over both.
  const middle = (context.lineWidth % 2) / 2;
  // Whole pixels are used only in an upright frame; in a turned one, rounding the ends would
  // change the slope of the lines.
  const place = ({ x, y }: Point): Point => {
    const point = applyAffine(frame.mat, x, y);
    if (!frame.axisAligned) return point;
    return { x: Math.round(point.x) + middle, y: Math.round(point.y) + middle };
  };
  // All lines share one path and one stroke, so a half-clear guide isn't darker where its lines
  // cross.
  context.beginPath();
  for (const [from, to] of guideSegments(guide, frame)) {
    const [start, end] = [place(from), place(to)];
    context.moveTo(start.x, start.y);
    context.lineTo(end.x, end.y);
  }
  context.globalAlpha = Math.min(1, guide.opacity) * clarity;
  context.strokeStyle = cssColour(guide);
  context.stroke();
}

/**
 * The largest scale at which the platform's whole basis fits the frame: a basis of 1080 by 1920 in
 * a frame of 540 by 1200 gives 0.5, not 0.625.
 */
export const overlayScale = ({ basisW, basisH }: PlatformOverlay, { width, height }: SceneGuideFrame) =>
  Math.min(width / basisW, height / basisH);

/** Shades what the platform covers, and shows with what. */
function drawOverlay(
  context: CanvasRenderingContext2D,
  guide: LayoutGuide,
  overlay: PlatformOverlay,
  frame: SceneGuideFrame,
): void {
  const { width, height, mat } = frame;
  const k = overlayScale(overlay, frame);
  if (!(k > 0)) return;
  const { basisW, basisH, margins, notch, bottomBar, clusters, progressBar } = overlay;
  context.save();
  // From here on coordinates are in frame units. The clip set by drawLayoutGuides stays where it
  // is, since a clip doesn't move with later transforms.
  context.setTransform(mat.a, mat.b, mat.c, mat.d, mat.e, mat.f);

  const [left, top] = [margins.left * k, margins.top * k];
  const [right, bottom] = [width - margins.right * k, height - margins.bottom * k];
  // The path holds the whole frame and the free area within it, and the even-odd rule fills just
  // what lies between them. With a notch the free area is an L: above the step its right side is
  // at rightAbove, below it at the right margin.
  context.beginPath();
  context.rect(0, 0, width, height);
  context.moveTo(left, top);
  if (notch) {
    context.lineTo(width - notch.rightAbove * k, top);
    context.lineTo(width - notch.rightAbove * k, height - notch.fromBottom * k);
    context.lineTo(right, height - notch.fromBottom * k);
  } else {
    context.lineTo(right, top);
  }
  context.lineTo(right, bottom);
  context.lineTo(left, bottom);
  context.closePath();
  context.globalAlpha = Math.min(1, guide.opacity);
  context.fillStyle = cssColour(guide);
  context.fill("evenodd");

  // The graphics are at full strength once the guide's opacity reaches OVERLAY_SHADE, and fade
  // below that: 0.225 gives 0.5.
  const clear = Math.min(1, guide.opacity / OVERLAY_SHADE);
  context.globalAlpha = clear;
  if (bottomBar) {
    context.fillStyle = bottomBar.color;
    context.fillRect(0, height - bottomBar.height * k, width, bottomBar.height * k);
  }
  for (const { asset, x, y, w, h, anchorH, anchorV } of clusters) {
    const image = socialGraphic(asset);
    if (!image) continue;
    // A frame of another shape than the basis has room to spare, and the anchor says which side a
    // cluster keeps its distance from. For x = 980 in a basis of 1080, at k = 0.5 in a frame 800
    // wide, that is 490, 620 or 750.
    const place = {
      left: x * k,
      center: width / 2 + (x - basisW / 2) * k,
      right: width - (basisW - x) * k,
    };
    const lift = anchorV === "top" ? y * k : height - (basisH - y) * k;
    context.drawImage(image, place[anchorH], lift, w * k, h * k);
  }
  if (progressBar) {
    const { inset, y, height: thickness, radius, fillWidth } = progressBar;
    const bar = (length: number, alpha: number) => {
      context.globalAlpha = Math.min(1, alpha);
      context.beginPath();
      context.roundRect(inset * k, y * k, length, thickness * k, radius * k);
      context.fill();
    };
    context.fillStyle = "#FFFFFF";
    // The track stretches with the frame, while the played part on top of it grows only with the
    // scale.
    bar(width - 2 * inset * k, 0.5 * clear);
    bar(fillWidth * k, clear);
  }
  context.restore();
}
