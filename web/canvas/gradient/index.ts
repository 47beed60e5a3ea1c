/*
 * Lets the person place a gradient fill by dragging handles on the canvas. Setting an edit target
 * switches to the tool of that gradient, and while such a tool is on, each display pass draws the
 * guide lines and handles and pushes their hit regions. A drag on a region opens an undo step,
 * turns the pointer into units of the layer's box and writes position, scale and rotation to the
 * fill. The edit target and the held handle are shared by the whole module, so one gradient at a
 * time is shown and dragged. Nothing is drawn before joinGradient has run.
 */
import { beginGestureStep } from "@canvas/gestures";
import { ACCENT, type HudFrame, pushHudRegion, registerHudPass, registerSelectionDisplay } from "@canvas/hud";
import { entityScreenTransform, makePoseChainMapper } from "@document/camera";
import {
  EditorTool,
  type EditorWorld,
  type GestureEvent,
  hasComponent,
  isLive,
  PaintKind,
  setComponent,
} from "@document/world/core";
import { applyAffine, invertAffine, type Point, type Quad } from "@document/world/geometry";
import { toFlatPlane } from "@picture/render/hit";
import {
  dragHandle,
  type GradientPlacement,
  type HandleName,
  handlesOf,
  radialRadius,
  readPlacement,
} from "./placement";

/**
 * Paints that are missing here have no handles: the lookup gives undefined, and the callers stop.
 */
const TOOL_OF: Partial<Record<PaintKind, EditorTool>> = {
  [PaintKind.LINEAR_GRADIENT]: EditorTool.LINEAR_GRADIENT,
  [PaintKind.RADIAL_GRADIENT]: EditorTool.RADIAL_GRADIENT,
  [PaintKind.ANGULAR_GRADIENT]: EditorTool.ANGULAR_GRADIENT,
};
const isGradientTool = (tool: EditorTool) => Object.values(TOOL_OF).includes(tool);

const UNDER_STROKE = "rgba(0, 0, 0, 0.35)";
const HANDLE_RADIUS = 5;
const HIT_SIDE = 16;
const CIRCLE_STEPS = 72;

interface GradientEdit {
  world: EditorWorld;
  layer: number;
  fill: number;
}

/** The gradient that a panel shows. */
let edit: GradientEdit | null = null;
/** The dragged handle, and where its gradient lay when the drag began. */
let held: { fill: number; name: HandleName; before: GradientPlacement } | null = null;

/** Shows the handles of a gradient fill on the canvas. */
export function setGradientEditTarget(world: EditorWorld, layer: number, fill: number): void {
  const tool = TOOL_OF[world.components.Paint[fill]];
  if (tool === undefined) return;
  edit = { world, layer, fill };
  world.selection.tool = tool;
}

export function clearGradientEditTarget(world: EditorWorld, fill: number): void {
  // Only the shown fill can end the edit. A late call for an earlier fill leaves the new one
  // alone.
  if (edit?.world !== world || edit.fill !== fill) return;
  edit = null;
  // A tool that the person has chosen in the meantime stays on.
  if (isGradientTool(world.selection.tool)) world.selection.tool = EditorTool.MOVE;
}

/** The edited gradient, while it can be seen and its tool is on. */
function activePaintEditTarget(world: EditorWorld) {
  if (edit?.world !== world || !isGradientTool(world.selection.tool)) return null;
  const { layer, fill } = edit;
  const { Computed, Culled, Hidden, Paint } = world.components;
  if (!isLive(world, layer) || !isLive(world, fill)) return null;
  const paint = Paint[fill];
  const tool = TOOL_OF[paint];
  if (tool === undefined) return null;
  // The paint may have changed its kind since the edit began. The tool follows it, from linear to
  // radial for example.
  world.selection.tool = tool;
  if (hasComponent(world, layer, Culled) || hasComponent(world, layer, Hidden)) return null;
  const width = Computed.width[layer] ?? 0;
  const height = Computed.height[layer] ?? 0;
  // Callers divide by both sides, so a box without width or height has no target.
  return width && height ? { layer, fill, paint, width, height } : null;
}

/** From units of the layer's box to canvas pixels. */
function boxToScreen(world: EditorWorld, layer: number, width: number, height: number) {
  // (0, 0) is the upper left corner and (1, 1) the lower right one: in a box of 200 × 100, (0.5,
  // 1) lies 100 to the right of the origin and 100 below it.
  const { Computed } = world.components;
  const matrix = entityScreenTransform(world, layer);
  const [left, top] = [Computed.originX[layer] ?? 0, Computed.originY[layer] ?? 0];
  const toSeen = makePoseChainMapper(world, layer);
  return ({ x, y }: Point): Point => {
    const point = applyAffine(matrix, left + x * width, top + y * height);
    return toSeen?.(point) ?? point;
  };
}

/**
 * Lines in units of the box. The first handle is where they all start, and for round gradients
 * also the centre of the outline.
 */
function guideLines(
  paint: PaintKind,
  placement: GradientPlacement,
  handles: readonly Point[],
  width: number,
  height: number,
): Point[][] {
  const [first, ...others] = handles;
  const lines = others.map((end) => [first, end]);
  if (paint === PaintKind.LINEAR_GRADIENT) return lines;
  const radius = radialRadius(placement, width, height);
  // One step more than the circle has, so that the last point closes it.
  const around = Array.from({ length: CIRCLE_STEPS + 1 }, (_, step) => {
    const angle = (2 * Math.PI * step) / CIRCLE_STEPS;
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
    // The radius is in layer units and is divided by each side: 50 in a box of 200 × 100 becomes
    // 0.25 across and 0.5 down, which is round again on the layer.
    if (paint === PaintKind.RADIAL_GRADIENT)
      return { x: first.x + (cos * radius) / width, y: first.y + (sin * radius) / height };
    // The outline passes through `rx` at angle 0 and through `ry` a quarter turn later, also when
    // the two don't stand at a right angle. This needs the handles in the order centre, rx, ry.
    const [rx, ry] = others;
    return {
      x: first.x + (rx.x - first.x) * cos + (ry.x - first.x) * sin,
      y: first.y + (rx.y - first.y) * cos + (ry.y - first.y) * sin,
    };
  });
  return [around, ...lines];
}

function drawGradientHandles({ world, context, resolution }: HudFrame): void {
  const shown = activePaintEditTarget(world);
  if (!shown) return;
  const { layer, fill, paint, width, height } = shown;
  const placement = readPlacement(world, fill);
  const handles = handlesOf(paint, placement, width, height);
  const toScreen = boxToScreen(world, layer, width, height);

  context.beginPath();
  const points = handles.map(([, point]) => point);
  for (const line of guideLines(paint, placement, points, width, height)) {
    for (const [at, point] of line.map(toScreen).entries()) {
      if (at === 0) context.moveTo(point.x, point.y);
      else context.lineTo(point.x, point.y);
    }
  }
  // The same path is stroked twice, first wide and dark, then narrow in the accent colour, so that
  // the line stands out on any picture.
  for (const [colour, lineWidth] of [
    [UNDER_STROKE, 3.5],
    [ACCENT, 1.5],
  ] as const) {
    context.strokeStyle = colour;
    context.lineWidth = lineWidth * resolution;
    context.stroke();
  }

  for (const [name, point] of handles) {
    const { x, y } = toScreen(point);
    context.beginPath();
    context.arc(x, y, HANDLE_RADIUS * resolution, 0, 2 * Math.PI);
    context.fillStyle = "#FFFFFF";
    context.fill();
    // Colour and width are still those of the accent stroke above.
    context.stroke();
    // The pressed area is 16 wide while the circle measures 10, which makes the handle easier to
    // catch.
    const half = (HIT_SIDE / 2) * resolution;
    const quad: Quad = [
      { x: x - half, y: y - half },
      { x: x + half, y: y - half },
      { x: x + half, y: y + half },
      { x: x - half, y: y + half },
    ];
    // The part after the colon comes back in hold() as the name of the dragged handle.
    pushHudRegion(world, `gradient:${name}`, quad, onGradientHandle);
  }
}

function onGradientHandle(world: EditorWorld, event: GestureEvent): void {
  if (event.type === "pointerenter") world.cursor.update("pointer");
  else if (event.type === "pointerleave") world.cursor.update("default");
  else if (event.type === "dragstart") hold(world, event);
  else if (event.type === "drag") dragTo(world, event);
  else if (event.type === "dragend" && held) {
    held = null;
    world.history.commitTransaction();
  }
}

function hold(world: EditorWorld, { target }: GestureEvent): void {
  const shown = activePaintEditTarget(world);
  // Opening the step comes last, since a return after it would leave the transaction open.
  if (!shown || target.kind !== "hud" || !beginGestureStep(world, "Place gradient")) return;
  const name = target.id.slice("gradient:".length) as HandleName;
  // Each move is reckoned from this placement and not from the last result, so rounding doesn't
  // add up during a drag.
  held = { fill: shown.fill, name, before: readPlacement(world, shown.fill) };
}

function dragTo(world: EditorWorld, { clientX, clientY }: GestureEvent): void {
  const shown = activePaintEditTarget(world);
  // Also stops when another fill has become the target during the drag.
  if (!shown || held?.fill !== shown.fill) return;
  const { layer, fill, paint, width, height } = shown;
  const { name, before } = held;
  const { Computed, Position, Rotation, Scale } = world.components;
  // The way back of boxToScreen: onto the layer's flat plane, through the inverted matrix, then
  // into units of the box.
  const flat = toFlatPlane(world, layer, { x: clientX, y: clientY });
  const local = applyAffine(invertAffine(entityScreenTransform(world, layer)), flat.x, flat.y);
  const to = {
    x: (local.x - (Computed.originX[layer] ?? 0)) / width,
    y: (local.y - (Computed.originY[layer] ?? 0)) / height,
  };
  const { x, y, scaleX, scaleY, rotation } = dragHandle(paint, before, name, to, width, height);
  // The two radius handles leave the centre where it is. The ends of a linear gradient do move the
  // position, as it lies halfway between them.
  if (name !== "rx" && name !== "ry") setComponent(world, fill, Position, { x, y });
  // Moving the centre leaves size and angle untouched.
  if (name === "center") return;
  setComponent(world, fill, Scale, { x: scaleX, y: scaleY });
  setComponent(world, fill, Rotation, rotation);
}

export function joinGradient(): void {
  registerHudPass("gradient", drawGradientHandles);
  // The box's handles would lie in the way of the gradient's.
  registerSelectionDisplay((world) =>
    isGradientTool(world.selection.tool) ? { frame: false, handles: false } : null,
  );
}
