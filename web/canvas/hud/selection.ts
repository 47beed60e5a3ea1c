/*
 * Draws the selection's frame, its handles and the chip with its size, and pushes the pointer
 * regions that go with them. Later regions win, so the order of pushing matters: rotating and
 * resizing over clip controls, clip controls over moving. Frame and chip share one measured box,
 * cached under the HudFrame object. A tilted layer can't be described by that flat box, so it is
 * handled by its corners as seen on screen.
 */
import { handleMoveGesture, handleResizeGesture, handleRotateGesture } from "@canvas/gestures";
import { isFocusedScene } from "@canvas/scene-focus";
import { framedLayers, measureSelectionBox, type SelectionBox } from "@canvas/snap";
import { entityScreenQuad, isTilted, makePoseChainMapper } from "@document/camera";
import { touchesCanvas } from "@document/transforms";
import type { EditorWorld, HitRegion } from "@document/world/core";
import { applyAffine, type Point, type Quad, transformedRectQuad } from "@document/world/geometry";
import { formatDimensions, toHundredths } from "@ground/basics";
import { type HudFrame, selectionDisplay } from "./passes";
import {
  ACCENT,
  addQuad,
  bottomEdge,
  FOCUS_COLOUR,
  pushHudRegion,
  rectQuad,
  roundPixels,
  strokeQuads,
} from "./style";
import { drawTransports } from "./transport";

type FrameTaker = (world: EditorWorld, eid: number) => { id: string; callback: HitRegion["callback"] } | null;
const frameTakers = new Set<FrameTaker>();

/** Lets another gesture lie over the frame of one selected layer, such as turning a device. */
export function registerFrameRegion(taker: FrameTaker): () => void {
  frameTakers.add(taker);
  return () => frameTakers.delete(taker);
}

const EDGE_PIXELS = 6;

/**
 * The frame object is the key, so each redraw needs a new one; reusing it would bring back the box
 * of an earlier selection. The weak map lets old entries go with their frames.
 */
const boxes = new WeakMap<HudFrame, SelectionBox | null>();

/** The box around the selection, measured once a frame: thousands of layers may be selected. */
function boxIn(frame: HudFrame): SelectionBox | null {
  const known = boxes.get(frame);
  // Null is a kept answer meaning that there is no box; only undefined means not yet measured.
  if (known !== undefined) return known;
  const box = measureSelectionBox(frame.world);
  boxes.set(frame, box);
  return box;
}

const boxQuad = ({ mat, width, height }: SelectionBox): Quad => transformedRectQuad(mat, width, height);

/** Where the selection is taken hold of: a line has no area, so its frame is as broad as an edge. */
function grabQuad({ mat, width, height }: SelectionBox, { resolution }: HudFrame): Quad {
  const breadth = roundPixels(EDGE_PIXELS, resolution);
  const [w, h] = [width || breadth, height || breadth];
  return rectQuad(mat, (width - w) / 2, (height - h) / 2, w, h);
}

/** The frame around the selection, its handles, and the controls of clips that lie between the two. */
export function drawSelection(frame: HudFrame): void {
  const { world } = frame;
  const controls = drawTransports(frame);
  const display = selectionDisplay(world);
  // Hiding the frame also hides the handles, as they are drawn only when there is a box.
  const box = display.frame ? boxIn(frame) : null;
  const layers = framedLayers(world);
  if (box) {
    const single = layers.length === 1 ? layers[0] : null;
    drawFrame(frame, layers, box);
    const quad =
      single !== null && isTilted(world, single) ? entityScreenQuad(world, single) : grabQuad(box, frame);
    pushHudRegion(world, "selection", quad, handleMoveGesture);
    // These lie on the same quad as the move region and are pushed after it, so they win over
    // moving. With several layers selected no taker is asked.
    for (const taker of frameTakers) {
      const region = single === null ? null : taker(world, single);
      if (region) pushHudRegion(world, region.id, quad, region.callback);
    }
  }
  // Pushed even without a box, since clips that are merely hovered have controls too.
  world.hitRegions.push(...controls);
  if (box && display.handles) drawHandles(frame, layers, box);
}

function drawFrame(
  { world, context, resolution }: HudFrame,
  layers: readonly number[],
  box: SelectionBox,
): void {
  const inView = layers.filter((eid) => touchesCanvas(world, eid) || isTilted(world, eid));
  const outlines = inView.map((eid) => entityScreenQuad(world, eid));
  // The common box is added only when no layer is tilted. All layers are asked, also those out of
  // view that get no outline.
  if (layers.length > 1 && !layers.some((eid) => isTilted(world, eid))) outlines.push(boxQuad(box));
  const focused = layers.length === 1 && isFocusedScene(world, layers[0]);
  context.strokeStyle = focused ? FOCUS_COLOUR : ACCENT;
  context.lineWidth = roundPixels(layers.length === 1 && !focused ? 2 : 1, resolution);
  strokeQuads(context, outlines);
}

function drawHandles(
  { world, context, resolution }: HudFrame,
  layers: readonly number[],
  box: SelectionBox,
): void {
  // Several layers are resized by their common box, which isn't drawn when one of them is tilted,
  // so there are no handles either.
  if (layers.length > 1 && layers.some((eid) => isTilted(world, eid))) return;
  const toSeen = layers.length === 1 ? makePoseChainMapper(world, layers[0]) : null;
  const { mat, width, height } = box;
  /** Corner points as they are seen; null when one lies behind the viewer. */
  const seen = (x: number, y: number): Point | null => {
    const point = applyAffine(mat, x, y);
    return toSeen ? toSeen(point) : point;
  };
  const area = (x: number, y: number, w: number, h: number): Quad | null => {
    if (!toSeen) return rectQuad(mat, x, y, w, h);
    // One corner without a place on screen drops the whole area, and push then adds no region for
    // it.
    const corners = [seen(x, y), seen(x + w, y), seen(x + w, y + h), seen(x, y + h)];
    return corners.every((corner) => corner !== null) ? (corners as Quad) : null;
  };
  const push = (id: string, quad: Quad | null, callback: HitRegion["callback"]) => {
    if (quad) pushHudRegion(world, id, quad, callback);
  };

  // The squares for rotating lie outside the corners and are pushed first, so that the edge and
  // corner regions reaching into them win.
  const reach = roundPixels(16, resolution);
  push("rtl", area(-reach, -reach, reach, reach), handleRotateGesture);
  push("rtr", area(width, -reach, reach, reach), handleRotateGesture);
  push("rbr", area(width, height, reach, reach), handleRotateGesture);
  push("rbl", area(-reach, height, reach, reach), handleRotateGesture);

  const half = Math.round(roundPixels(EDGE_PIXELS, resolution) / 2);
  // A small layer keeps half of itself free to be moved by; a side of nothing can't be resized.
  const insideX = Math.min(half, width / 4);
  // At a height of 8 and a half of 3, the top and bottom regions each reach 2 inwards and leave 4
  // in the middle. From a height of 12 on they reach the full 3.
  const insideY = Math.min(half, height / 4);
  const upright = (x: number, reach: number) => (width > 0 ? area(x, 0, reach, height) : null);
  const level = (y: number, reach: number) => (height > 0 ? area(0, y, width, reach) : null);
  push("l", upright(-half, half + insideX), handleResizeGesture);
  push("t", level(-half, half + insideY), handleResizeGesture);
  push("r", upright(width - insideX, half + insideX), handleResizeGesture);
  push("b", level(height - insideY, half + insideY), handleResizeGesture);

  const side = roundPixels(8, resolution);
  context.beginPath();
  // Corners come after the sides because they overlap their ends: there the pointer should resize
  // in both directions.
  const corners = { tl: [0, 0], tr: [width, 0], br: [width, height], bl: [0, height] } as const;
  for (const [id, [x, y]] of Object.entries(corners)) {
    if (!toSeen) {
      const quad = rectQuad(mat, x - side / 2, y - side / 2, side, side);
      addQuad(context, quad);
      push(id, quad, handleResizeGesture);
      continue;
    }
    // With a mapper, only the centre of the handle is projected. The handle itself stays a level
    // square of constant size, put on a rounded position, rather than being distorted with the
    // layer.
    const centre = seen(x, y);
    if (!centre) continue;
    const left = Math.round(centre.x) - side / 2;
    const top = Math.round(centre.y) - side / 2;
    const quad = rectQuad({ a: 1, b: 0, c: 0, d: 1, e: left, f: top }, 0, 0, side, side);
    addQuad(context, quad);
    push(id, quad, handleResizeGesture);
  }
  context.fillStyle = "#FFFFFF";
  context.fill();
  context.strokeStyle = ACCENT;
  context.lineWidth = roundPixels(1, resolution);
  context.stroke();
}

/**
 * Tells where the size chip hangs and what it says. Anchor and centre are in device pixels, the
 * centre being the distance from the anchor along the angle; width and height are in units of the
 * document.
 */
function chipPlace(world: EditorWorld, layers: readonly number[], box: SelectionBox) {
  const { Computed } = world.components;
  if (layers.length !== 1) {
    // Device pixels per document unit: with a camera scale of 1.5 and a resolution of 2 it is 3,
    // so a box 300 wide reads as 100.
    const unit = Math.hypot(world.camera.a, world.camera.b) * world.resolution;
    const anchor = applyAffine(box.mat, 0, box.height);
    return { anchor, angle: 0, centre: box.width / 2, width: box.width / unit, height: box.height / unit };
  }
  const [eid] = layers;
  const quad = entityScreenQuad(world, eid);
  // A mirrored layer has a negative scale but a positive size: a width of 50 at scale -2 gives
  // 100.
  const size = {
    width: (Computed.width[eid] ?? 0) * Math.abs(Computed.scaleX[eid] ?? 1),
    height: (Computed.height[eid] ?? 0) * Math.abs(Computed.scaleY[eid] ?? 1),
  };
  // The chip of a tilted layer hangs level below the lowest corner, midway between the leftmost
  // and the rightmost one.
  if (isTilted(world, eid)) {
    const xs = quad.map((corner) => corner.x);
    const left = Math.min(...xs);
    const anchor = { x: left, y: Math.max(...quad.map((corner) => corner.y)) };
    return { anchor, angle: 0, centre: (Math.max(...xs) - left) / 2, ...size };
  }
  // The edge runs from its left end to its right, so the angle stays within a quarter turn and the
  // text is never upside down.
  const { from, angle, length } = bottomEdge(quad);
  return { anchor: from, angle, centre: length / 2, ...size };
}

export function drawSizeChip(frame: HudFrame): void {
  const { world, context, resolution } = frame;
  if (!selectionDisplay(world).sizeChip) return;
  const box = boxIn(frame);
  if (!box) return;
  const layers = framedLayers(world);
  const { anchor, angle, centre, width, height } = chipPlace(world, layers, box);
  // The order counts: go to the anchor, turn, change to CSS pixels, then move along the edge and
  // 16 below it. The centre is divided because the scale is already in force. These steps build on
  // the current transform, which must be the identity.
  context.translate(anchor.x, anchor.y);
  context.rotate(angle);
  context.scale(resolution, resolution);
  context.translate(centre / resolution, 16);
  context.font = "11px Inter, sans-serif";
  context.textAlign = "center";
  context.textBaseline = "middle";
  const text = formatDimensions(toHundredths(width), toHundredths(height));
  const chipWidth = context.measureText(text).width + 8;
  context.beginPath();
  context.roundRect(-chipWidth / 2, -9, chipWidth, 16, 3);
  context.fillStyle = ACCENT;
  context.fill();
  context.fillStyle = "#FFFFFF";
  context.fillText(text, 0, -0.5);
}
