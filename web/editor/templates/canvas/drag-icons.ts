import { entityScreenTransform, screenToViewCanvasPoint } from "@engine/canvas/camera";
import { handleMoveGesture } from "@engine/canvas/gestures";
import { registerFrameRegion } from "@engine/canvas/hud";
import type { GestureEvent } from "@engine/canvas/input";
import type { EditorWorld } from "@engine/world/core";
import { templates } from "@engine/world/templates";
import { dropIcon, type IconBoard, isOffBoard } from "@templates/chrome/icon-drops";
import { editTemplate, holdPart, shownTemplate, templateCardsOf } from "@templates/programs";
import { EDIT_LABEL } from "../edited-template";

/** The icons of docks and home screens are put into another order, or away, where they are seen. */

const START_PIXELS = 6;

interface Drag {
  layer: number;
  board: IconBoard;
  part: string;
  pressed: GestureEvent;
  isActive: boolean;
}
let drag: Drag | null = null;

function boardOf(world: EditorWorld, host: number): { layer: number; board: IconBoard } | null {
  const layer = templates.getTemplateDrawingSurface(world, host);
  const template = shownTemplate(world, host);
  const shown = layer === null ? undefined : templateCardsOf(world, layer);
  if (layer === null || !template || !shown?.parts.length) return null;
  const { parts: icons, width, height } = shown;
  return { layer, board: { params: template.params, icons, width, height } };
}

function pointOn(world: EditorWorld, layer: number, { width, height }: IconBoard, event: GestureEvent) {
  const { Computed } = world.components;
  const fit = {
    originX: Computed.originX[layer] ?? 0,
    originY: Computed.originY[layer] ?? 0,
    width: Computed.width[layer] ?? 0,
    height: Computed.height[layer] ?? 0,
    canvasW: width,
    canvasH: height,
  };
  return screenToViewCanvasPoint(event.clientX, event.clientY, fit, entityScreenTransform(world, layer));
}

function hitTestDockIcon(world: EditorWorld, host: number, event: GestureEvent): Drag | null {
  const found = boardOf(world, host);
  const point = found && pointOn(world, found.layer, found.board, event);
  if (!found || !point) return null;
  const icon = found.board.icons.findLast(
    ({ cx, cy, width, height }) =>
      Math.abs(point.x - cx) <= width / 2 && Math.abs(point.y - cy) <= height / 2,
  );
  return icon?.part === undefined ? null : { ...found, part: icon.part, pressed: event, isActive: false };
}

function updateDockIconDrag(world: EditorWorld, state: Drag, event: GestureEvent) {
  const point = pointOn(world, state.layer, state.board, event);
  if (!point) return null;
  return { part: state.part, ...point, isRemoved: isOffBoard(state.board, state.part, point) };
}

const dragIcon =
  (host: number) =>
  (world: EditorWorld, event: GestureEvent): void => {
    if (event.type === "dragstart") drag = hitTestDockIcon(world, host, event);
    const state = drag;
    if (!state) {
      handleMoveGesture(world, event);
      return;
    }
    if (event.type === "drag") {
      const { clientX, clientY } = state.pressed;
      const travel = Math.hypot(event.clientX - clientX, event.clientY - clientY);
      if (!state.isActive && travel < START_PIXELS) return;
      state.isActive = true;
      world.cursor.update("grabbing");
      holdPart(state.layer, updateDockIconDrag(world, state, event));
      return;
    }
    if (event.type !== "dragend") return;
    drag = null;
    if (!state.isActive) {
      // A press without a drag is a click on the layer.
      handleMoveGesture(world, state.pressed);
      handleMoveGesture(world, event);
      return;
    }
    const held = updateDockIconDrag(world, state, event);
    // Where the others have made room.
    const icons = templateCardsOf(world, state.layer)?.parts ?? state.board.icons;
    holdPart(state.layer, null);
    world.cursor.update("default");
    if (!held) return;
    editTemplate(world, host, EDIT_LABEL, ({ params }) => ({
      params: { ...params, ...dropIcon({ ...state.board, icons, params }, held) },
    }));
  };

registerFrameRegion((world, eid) =>
  boardOf(world, eid) ? { id: `icons:${eid}`, callback: dragIcon(eid) } : null,
);
