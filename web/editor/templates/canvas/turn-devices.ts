import { clamp } from "@engine/basics";
import { entityScreenQuad, registerAltWheelTaker } from "@engine/canvas/camera";
import { beginGestureStep, handleMoveGesture, registerEditSettler } from "@engine/canvas/gestures";
import { isFocusedScene, registerFrameRegion } from "@engine/canvas/hud";
import type { GestureEvent } from "@engine/canvas/input";
import { animatedValue } from "@engine/edit/animated-value";
import { pausePlaybackOf } from "@engine/edit/keyframes";
import { type EditorWorld, selectedLayers } from "@engine/world/core";
import { type Point, pointInQuad, type Quad } from "@engine/world/geometry";
import { templates } from "@engine/world/templates";
import { paramChannel, shownTemplate } from "@templates/programs";
import { mockupRigOf } from "@templates/scenes/rigs/rigs";

/** Devices are turned, shifted and brought closer where they are seen, with a key held or while they have the focus. */

const FAMILY = "mockup01";
const DEGREES_PER_PIXEL = { tiltY: 0.3, tiltX: 0.26 };
const MAX_SHIFT = 5;
const FULL_TILT = 720;
const START_PIXELS = 2;
const WHEEL_LINE = 16;
const WHEEL_RATE = 0.0014;
const PINCH_RATE = 0.012;

/** The layer that shows the device of a selected entity; screens that are drawn flat have nothing to turn. */
function deviceLayerOf(world: EditorWorld, host: number): number | null {
  const shown = shownTemplate(world, host);
  const isDevice = shown?.template === FAMILY && !mockupRigOf(shown.params).chrome;
  return isDevice ? templates.getTemplateDrawingSurface(world, host) : null;
}

/** A setting of the device's pose, with the keyframes that it may have. */
const poseValue = (world: EditorWorld, layer: number, field: string) =>
  animatedValue(world, layer, paramChannel(FAMILY, field));
const read = (world: EditorWorld, layer: number, field: string) =>
  poseValue(world, layer, field)?.read() ?? 0;
const write = (world: EditorWorld, layer: number, field: string, value: number) =>
  poseValue(world, layer, field)?.write(value);

/** Two turns and more are the same as fewer. */
const wrapped = (degrees: number) =>
  Math.abs(degrees) <= FULL_TILT ? degrees : ((((degrees + FULL_TILT) % 1440) + 1440) % 1440) - FULL_TILT;

interface Turn {
  layer: number;
  pressed: GestureEvent;
  mode: "waiting" | "layer" | "shift" | "turn";
  from: { x: number; y: number };
  /** Units of the scene to a pixel of the screen. */
  unit: number;
}
let turn: Turn | null = null;

const leftEdge = (quad: Quad) => Math.hypot(quad[3].x - quad[0].x, quad[3].y - quad[0].y);

function begin(world: EditorWorld, host: number, state: Turn, event: GestureEvent): void {
  const isFocused = isFocusedScene(world, host);
  const hasCommand = Boolean(event.metaKey || event.ctrlKey);
  const shifts = event.altKey || (hasCommand && isFocused);
  if (!shifts && !hasCommand && !isFocused) state.mode = "layer";
  else if (!beginGestureStep(world, shifts ? "Move device" : "Turn device")) return;
  else state.mode = shifts ? "shift" : "turn";
  if (state.mode === "layer") {
    handleMoveGesture(world, state.pressed);
    return;
  }
  pausePlaybackOf(world, host);
  world.cursor.update("grabbing");
  const [xField, yField] = state.mode === "shift" ? ["posX", "posY"] : ["tiltY", "tiltX"];
  state.from = { x: read(world, state.layer, xField), y: read(world, state.layer, yField) };
  const distance = read(world, state.layer, "camDistance") || 5;
  const height = Math.max(1, leftEdge(entityScreenQuad(world, state.layer)));
  const seen = 2 * distance * Math.tan((read(world, state.layer, "fov") * Math.PI) / 360);
  state.unit = (seen * world.resolution) / height;
}

function follow(world: EditorWorld, { layer, mode, from, unit, pressed }: Turn, event: GestureEvent): void {
  const [x, y] = [event.clientX - pressed.clientX, event.clientY - pressed.clientY];
  if (mode === "shift") {
    write(world, layer, "posX", clamp(from.x + x * unit, -MAX_SHIFT, MAX_SHIFT));
    write(world, layer, "posY", clamp(from.y - y * unit, -MAX_SHIFT, MAX_SHIFT));
    return;
  }
  const isSideways = Math.abs(x) >= Math.abs(y);
  if (!event.shiftKey || isSideways) {
    write(world, layer, "tiltY", wrapped(from.x + x * DEGREES_PER_PIXEL.tiltY));
  }
  if (!event.shiftKey || !isSideways) {
    write(world, layer, "tiltX", wrapped(from.y + y * DEGREES_PER_PIXEL.tiltX));
  }
}

function turnDevice(host: number) {
  return (world: EditorWorld, event: GestureEvent): void => {
    const layer = deviceLayerOf(world, host);
    if (event.type === "dragstart" && layer !== null) {
      turn = { layer, pressed: event, mode: "waiting", from: { x: 0, y: 0 }, unit: 0 };
      return;
    }
    const state = turn;
    if (!state) return void handleMoveGesture(world, event);
    if (event.type === "drag") {
      const { clientX, clientY } = state.pressed;
      const travel = Math.abs(event.clientX - clientX) + Math.abs(event.clientY - clientY);
      if (state.mode === "waiting" && travel > START_PIXELS) begin(world, host, state, event);
      if (state.mode === "layer") handleMoveGesture(world, event);
      else if (state.mode !== "waiting") follow(world, state, event);
      return;
    }
    if (event.type === "dragend") {
      turn = null;
      // A press without a drag is a click on the layer.
      if (state.mode === "waiting") handleMoveGesture(world, state.pressed);
      if (state.mode === "waiting" || state.mode === "layer") return void handleMoveGesture(world, event);
      world.history.commitTransaction();
      world.cursor.update("default");
      return;
    }
    handleMoveGesture(world, event);
  };
}

registerFrameRegion((world, eid) =>
  deviceLayerOf(world, eid) === null ? null : { id: `mockuporbit:${eid}`, callback: turnDevice(eid) },
);

const REST_MS = 300;
let approach: { world: EditorWorld; timer: ReturnType<typeof setTimeout> | undefined } | null = null;

/** All turns of the wheel that follow each other are one step. */
function settleMockupPoses(): void {
  const ended = approach;
  approach = null;
  clearTimeout(ended?.timer);
  ended?.world.history.commitTransaction();
}
registerEditSettler(settleMockupPoses);

function zoomMockupAtPoint(
  world: EditorWorld,
  point: Point,
  { deltaY, deltaMode, ctrlKey }: WheelEvent,
): boolean {
  const [host, ...others] = selectedLayers(world);
  const layer = host === undefined || others.length ? null : deviceLayerOf(world, host);
  if (layer === null || !pointInQuad(point.x, point.y, entityScreenQuad(world, layer))) return false;
  if (!deltaY) return true;
  if (!approach && !beginGestureStep(world, "Move device")) return true;
  approach ??= { world, timer: undefined };
  clearTimeout(approach.timer);
  approach.timer = setTimeout(settleMockupPoses, REST_MS);
  pausePlaybackOf(world, host);
  const distance = read(world, layer, "camDistance") || 5;
  const depth = read(world, layer, "posZ");
  const away = Math.max(0.5, distance - Math.min(depth, distance - 0.5));
  const rate = ctrlKey ? PINCH_RATE : WHEEL_RATE;
  const next = distance - away * Math.exp(deltaY * (deltaMode ? WHEEL_LINE : 1) * rate);
  write(world, layer, "posZ", clamp(next, -150, 10));
  return true;
}
registerAltWheelTaker(zoomMockupAtPoint);
