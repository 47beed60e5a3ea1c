/*
 * Lets the icons of a template be dragged to another place or off their board, opened with a
 * double click, and outlined under the pointer. One drag at a time is kept in the module from
 * dragstart to dragend. Gestures that do not start on an icon, or that end before the pointer has
 * travelled far enough, go to the ordinary move gesture. While an icon is dragged only holdPart is
 * told where it is; the template itself is edited once, at the drop.
 */
import { handleMoveGesture, registerDoubleClick } from "@canvas/gestures";
import { ACCENT, addQuad, registerFrameRegion, registerHudPass, roundPixels } from "@canvas/hud";
import type { GestureEvent } from "@canvas/input";
import { entityScreenQuad, entityScreenTransform, screenToViewCanvasPoint } from "@document/camera";
import { type EditorWorld, selectedLayers } from "@document/world/core";
import type { Quad } from "@document/world/geometry";
import { templates } from "@document/world/templates";
import { unprojectPointToEntity } from "@picture/pose/posed-points";
import { dropIcon, type IconBoard, isOffBoard } from "@templates/chrome/icon-drops";
import { editTemplate, holdPart, shownTemplate, templateCardsOf } from "@templates/programs";
import { EDIT_LABEL } from "../edited-template";
import { setTemplatePickerRequest } from "../picker-request";

/** The icons of docks and home screens are put into another order, or away, where they are seen. */

const START_PIXELS = 6;

/**
 * Just the position, so that the resting pointer can be looked up in the same way as a gesture.
 */
type PointerPlace = Pick<GestureEvent, "clientX" | "clientY">;

interface Drag {
  layer: number;
  board: IconBoard;
  part: string;
  /**
   * Kept to measure the travel, and to be passed on if the press turns out to be a click.
   */
  pressed: GestureEvent;
  isActive: boolean;
}
/**
 * Null between gestures; the hover outline also reads it, to stay away during a drag.
 */
let drag: Drag | null = null;

function boardOf(world: EditorWorld, host: number): { layer: number; board: IconBoard } | null {
  const layer = templates.getTemplateDrawingSurface(world, host);
  const template = shownTemplate(world, host);
  const shown = layer === null ? undefined : templateCardsOf(world, layer);
  // Null means that there is nothing to drag here, and the frame then gets no region of its own
  // for icons.
  if (layer === null || !template || !shown?.parts.length) return null;
  const { parts: icons, width, height } = shown;
  return { layer, board: { params: template.params, icons, width, height } };
}

/**
 * Leads from the screen back to the board: first the pose is undone, then the layer's transform
 * and its fit. Callers must expect that there is no point.
 */
function pointOn(world: EditorWorld, layer: number, { width, height }: IconBoard, event: PointerPlace) {
  const { Computed } = world.components;
  const fit = {
    originX: Computed.originX[layer] ?? 0,
    originY: Computed.originY[layer] ?? 0,
    width: Computed.width[layer] ?? 0,
    height: Computed.height[layer] ?? 0,
    canvasW: width,
    canvasH: height,
  };
  // A tilted layer is seen elsewhere than it lies.
  const { x, y } = unprojectPointToEntity(world, layer, { x: event.clientX, y: event.clientY });
  return screenToViewCanvasPoint(x, y, fit, entityScreenTransform(world, layer));
}

/**
 * Icons are given by their centres, and the edges count: one at 100 with a width of 60 reaches
 * from 70 to 130. Where icons overlap, the last one is taken.
 */
const dockIconAt = ({ icons }: IconBoard, { x, y }: { x: number; y: number }) =>
  icons.findLast(
    ({ cx, cy, width, height }) => Math.abs(x - cx) <= width / 2 && Math.abs(y - cy) <= height / 2,
  );

function dockIconUnder(world: EditorWorld, host: number, event: PointerPlace) {
  const found = boardOf(world, host);
  const point = found && pointOn(world, found.layer, found.board, event);
  if (!found || !point) return null;
  const icon = dockIconAt(found.board, point);
  // An icon without a part cannot be named in an edit, so it counts as none.
  return icon?.part === undefined ? null : { ...found, icon, part: icon.part };
}

function hitTestDockIcon(world: EditorWorld, host: number, event: GestureEvent): Drag | null {
  const under = dockIconUnder(world, host, event);
  return (
    under && { layer: under.layer, board: under.board, part: under.part, pressed: event, isActive: false }
  );
}

/**
 * Gives the part, its point on the board and whether it has left the board. The preview and the
 * drop both use it, so they agree on the place.
 */
function updateDockIconDrag(world: EditorWorld, state: Drag, event: GestureEvent) {
  const point = pointOn(world, state.layer, state.board, event);
  if (!point) return null;
  return { part: state.part, ...point, isRemoved: isOffBoard(state.board, state.part, point) };
}

/** Puts an icon where it is let go. */
function commitDockDrag(world: EditorWorld, host: number, state: Drag, event: GestureEvent): void {
  const held = updateDockIconDrag(world, state, event);
  // Where the others have made room.
  const icons = templateCardsOf(world, state.layer)?.parts ?? state.board.icons;
  // Follows the reading of the icons, which are still arranged around the held one. It also runs
  // when no point was found, so that the icon does not stay held.
  holdPart(state.layer, null);
  world.cursor.update("default");
  if (!held) return;
  // The board was captured at the press; the parameters passed in here take the place of its older
  // ones.
  editTemplate(world, host, EDIT_LABEL, ({ params }) => ({
    params: { ...params, ...dropIcon({ ...state.board, icons, params }, held) },
  }));
}

const dragIcon =
  (host: number) =>
  (world: EditorWorld, event: GestureEvent): void => {
    // Each start overwrites the drag, also with null, so nothing is left of an earlier gesture
    // that never ended.
    if (event.type === "dragstart") drag = hitTestDockIcon(world, host, event);
    const state = drag;
    if (!state) {
      handleMoveGesture(world, event);
      return;
    }
    if (event.type === "drag") {
      const { clientX, clientY } = state.pressed;
      const travel = Math.hypot(event.clientX - clientX, event.clientY - clientY);
      // A travel of 4 and 4 pixels (5.7) still waits, 5 and 4 (6.4) starts. Once active, the icon
      // follows even back to where it was pressed.
      if (!state.isActive && travel < START_PIXELS) return;
      state.isActive = true;
      world.cursor.update("grabbing");
      holdPart(state.layer, updateDockIconDrag(world, state, event));
      return;
    }
    if (event.type !== "dragend") return;
    // Cleared before the drop, so that an error there cannot leave the drag behind.
    drag = null;
    if (state.isActive) {
      commitDockDrag(world, host, state, event);
      return;
    }
    // A press without a drag is a click on the layer.
    handleMoveGesture(world, state.pressed);
    // The move gesture has not heard of the press so far, so it needs both events, in this order.
    handleMoveGesture(world, event);
  };

registerFrameRegion((world, eid) =>
  boardOf(world, eid) ? { id: `icons:${eid}`, callback: dragIcon(eid) } : null,
);

// True only when an icon was hit.
registerDoubleClick((world, host, event) => {
  const part = dockIconUnder(world, host, event)?.part;
  if (part !== undefined) setTemplatePickerRequest({ host, part });
  return part !== undefined;
});

/** Where the icon under the pointer is seen on the canvas, while nothing is dragged. */
function hoveredDockIconRect(world: EditorWorld): Quad | null {
  // With several layers selected no icon is outlined, nor with none.
  const [host, ...others] = selectedLayers(world);
  const isPointing = world.hudMode === "idle" && world.pointer.state === "lifted" && !drag;
  if (host === undefined || others.length || !isPointing || !world.canvas?.matches(":hover")) return null;
  const under = dockIconUnder(world, host, world.pointer);
  if (!under) return null;
  const { icon, board, layer } = under;
  const [topLeft, topRight, , bottomLeft] = entityScreenQuad(world, layer);
  // Turns a point of the board into shares of its width and height and goes that far along the top
  // and left edges. On a board 400 wide, x = 100 lies a quarter of the way from the left corner to
  // the right one.
  const at = (x: number, y: number) => {
    const [across, down] = [x / board.width, y / board.height];
    return {
      x: topLeft.x + (topRight.x - topLeft.x) * across + (bottomLeft.x - topLeft.x) * down,
      y: topLeft.y + (topRight.y - topLeft.y) * across + (bottomLeft.y - topLeft.y) * down,
    };
  };
  const [left, top] = [icon.cx - icon.width / 2, icon.cy - icon.height / 2];
  const [right, bottom] = [left + icon.width, top + icon.height];
  // Goes round the icon, so that the outline does not cross itself.
  return [at(left, top), at(right, top), at(right, bottom), at(left, bottom)];
}

/** An icon that can be dragged shows it as soon as the pointer is over it. */
registerHudPass("slotOutlines", ({ world, context, resolution }) => {
  const icon = hoveredDockIconRect(world);
  if (!icon) return;
  world.cursor.update("grab");
  context.beginPath();
  addQuad(context, icon);
  context.strokeStyle = ACCENT;
  context.lineWidth = roundPixels(1, resolution);
  context.stroke();
});
