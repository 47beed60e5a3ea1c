/*
 * Connects the focus state to the canvas: it paints the dimmed surroundings, offers a chip on
 * scene labels that turns focus on and off, and defines the command that leaves it. joinFocus
 * registers the passes, the clamp and the chip, and leaveFocus is exported for use as a command.
 * The draw pass also drives the state, since each call advances the flight and the dim by one
 * frame through updateFocusView. After focus ends, the pass keeps painting the last scene shown
 * until the dim has faded out.
 */
import {
  addQuad,
  contrastingOutlineColor,
  FOCUS_COLOUR,
  type HudFrame,
  registerHudPass,
  registerLabelChip,
  registerSelectionDisplay,
  roundPixels,
} from "@canvas/hud";
import { entityScreenQuad, registerCameraClamp } from "@document/camera";
import type { Command } from "@document/commands";
import {
  addTagRaw,
  detachEverywhere,
  EditorTool,
  type EditorWorld,
  entityExists,
  type GestureEvent,
  noneOf,
  queryEntities,
} from "@document/world/core";
import { colorStyle } from "@picture/paint";
import {
  canFocus,
  clampFocusCamera,
  enterFocus,
  exitFocus,
  FULL_DIM,
  focusedScene,
  isShown,
  updateFocusView,
} from "./state";

export { enterFocus, exitFocus, focusedScene } from "./state";

/** Lets everything but the focused scene fade into the canvas, on which its label stays readable. */
function drawFocusView({ world, context, resolution }: HudFrame): void {
  // This has to come before the early return: a hidden scene isn't painted, but its focus must
  // still advance.
  const focus = updateFocusView(world);
  if (!focus || focus.dim <= 0 || !isShown(world, focus.shown) || !world.canvas) return;
  const quad = entityScreenQuad(world, focus.shown);
  context.beginPath();
  context.rect(0, 0, world.canvas.width, world.canvas.height);
  // With the even-odd rule the quad inside the canvas rectangle becomes a hole, so the fill covers
  // everything but the scene.
  addQuad(context, quad);
  context.fillStyle = colorStyle(world.background);
  context.globalAlpha = focus.dim;
  context.fill("evenodd");
  // A new path, so that the stroke follows the scene alone and not the canvas edge.
  context.beginPath();
  addQuad(context, quad);
  // The outline fades in step with the dim but reaches full strength: at a dim of 0.425 it is half
  // opaque.
  context.globalAlpha = Math.min(1, focus.dim / FULL_DIM);
  context.strokeStyle = FOCUS_COLOUR;
  context.lineWidth = roundPixels(1, resolution);
  context.stroke();
}

/** The corners of a viewfinder; with a filled middle while the scene is focused. */
function drawFocusGlyph(context: CanvasRenderingContext2D, world: EditorWorld, scene: number): void {
  const focused = focusedScene(world) === scene;
  context.translate(5, 2.5);
  if (focused) context.strokeStyle = context.fillStyle = contrastingOutlineColor(world.background, true);
  context.lineWidth = 1.3;
  context.lineCap = context.lineJoin = "round";
  const side = 11;
  const arm = 3;
  context.beginPath();
  for (const [x, y] of [
    [0, 0],
    [side, 0],
    [side, side],
    [0, side],
  ]) {
    // Each corner is drawn inwards from its own side. For (11, 0) the line runs from (8, 0)
    // through (11, 0) to (11, 3).
    context.moveTo(x + (x ? -arm : arm), y);
    context.lineTo(x, y);
    context.lineTo(x, y + (y ? -arm : arm));
  }
  context.stroke();
  if (focused) context.fillRect(3.5, 3.5, 4, 4);
}

function onFocusChip(world: EditorWorld, event: GestureEvent): void {
  // The scene's number is the part of the chip's id after the first colon. Other targets give NaN,
  // which equals no scene.
  const scene = event.target.kind === "hud" ? Number(event.target.id.split(":")[1]) : Number.NaN;
  const { Hovering } = world.components;
  if (event.type === "pointerenter") {
    // Cleared everywhere first, so that no earlier layer stays marked beside this one.
    detachEverywhere(world, Hovering, false);
    if (entityExists(world, scene)) addTagRaw(world, scene, Hovering);
    world.cursor.update("pointer");
  } else if (event.type === "pointerleave") {
    detachEverywhere(world, Hovering, false);
    world.cursor.update("default");
  } else if (event.type === "click") {
    if (focusedScene(world) === scene) exitFocus(world);
    else enterFocus(world, scene);
  }
}

const isOnlyFocusSelected = (world: EditorWorld): boolean => {
  const { Selected, Deleted } = world.components;
  const selected = queryEntities(world, [Selected, noneOf(Deleted)]);
  // This also holds when nothing is selected, so Escape then leaves focus at once.
  return selected.every((eid) => eid === focusedScene(world));
};
export const leaveFocus: Command = {
  name: "leave-focus",
  label: "Leave focus",
  keys: ["Escape"],
  first: true,
  // What is selected inside the scene is let go first.
  enabled: (world) =>
    focusedScene(world) !== null && world.selection.tool === EditorTool.MOVE && isOnlyFocusSelected(world),
  perform: exitFocus,
};

export function joinFocus(): void {
  registerHudPass("focusView", drawFocusView);
  registerCameraClamp(clampFocusCamera);
  // Outside focus this returns null and so asks for no change to the display.
  registerSelectionDisplay((world) => (focusedScene(world) === null ? null : { sizeChip: false }));
  registerLabelChip({
    id: "focus",
    width: 20,
    isShown: canFocus,
    draw: drawFocusGlyph,
    callback: onFocusChip,
  });
}
