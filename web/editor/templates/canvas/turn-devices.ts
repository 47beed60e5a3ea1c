import { animatedValue } from "@canvas/edit/animated-value";
import { beginGestureStep, handleMoveGesture, registerEditSettler } from "@canvas/gestures";
import { registerFrameRegion } from "@canvas/hud";
import type { GestureEvent } from "@canvas/input";
import { isFocusedScene } from "@canvas/scene-focus";
import { entityScreenQuad, entityScreenTransform, registerAltWheelTaker } from "@document/camera";
import { pausePlaybackOf } from "@document/world/animation";
import { type EditorWorld, selectedLayers } from "@document/world/core";
import { applyAffine, invertAffine, type Point, pointInQuad, type Quad } from "@document/world/geometry";
import { templates } from "@document/world/templates";
import { clamp } from "@ground/basics";
import { paramChannel, paramsAtPlayhead, shownTemplate } from "@templates/programs";
import { cameraDistances, resolvePose } from "@templates/scenes/rigs/pose";
import { isDeskSurface, mockupRigOf } from "@templates/scenes/rigs/rigs";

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
const poseNow = (world: EditorWorld, host: number) => resolvePose(paramsAtPlayhead(world, host));
const write = (world: EditorWorld, layer: number, field: string, value: number) =>
  poseValue(world, layer, field)?.write(value);

/** Two turns and more are the same as fewer. */
const wrapped = (degrees: number) =>
  Math.abs(degrees) <= FULL_TILT ? degrees : ((((degrees + FULL_TILT) % 1440) + 1440) % 1440) - FULL_TILT;

/** A device follows the hand softly; it is one undo step until it has come to rest. */
interface Glide {
  world: EditorWorld;
  layer: number;
  now: Record<string, number>;
  targets: Record<string, number>;
  stepped: number;
  frame: number;
  /** Nobody leads it any more. */
  isLetGo: boolean;
}
let glide: Glide | null = null;
const PACE = 14;
const LONGEST_STEP_S = 0.2;
const SETTLED = 0.0002;

function place({ world, layer, now }: Glide): void {
  for (const [field, value] of Object.entries(now))
    write(world, layer, field, field.startsWith("tilt") ? wrapped(value) : value);
}

function stepGlide(): void {
  const state = glide;
  if (!state) return;
  const { now, targets } = state;
  const at = performance.now();
  const share = 1 - Math.exp(-PACE * Math.min(LONGEST_STEP_S, (at - state.stepped) / 1000));
  state.stepped = at;
  for (const [field, target] of Object.entries(targets)) {
    const left = target - now[field];
    now[field] = Math.abs(left) <= SETTLED ? target : now[field] + left * share;
  }
  place(state);
  const isSettled = Object.entries(targets).every(([field, target]) => now[field] === target);
  state.frame = isSettled ? 0 : requestAnimationFrame(stepGlide);
  if (isSettled && state.isLetGo) settleMockupPoses();
}

/** Leads a device to values of its pose, within the step that is open. */
function easeMockupPose(
  world: EditorWorld,
  layer: number,
  from: Record<string, number>,
  targets: Record<string, number>,
): void {
  glide ??= { world, layer, now: {}, targets: {}, stepped: performance.now(), frame: 0, isLetGo: false };
  glide.now = { ...from, ...glide.now };
  Object.assign(glide.targets, targets);
  if (glide.frame) return;
  glide.stepped = performance.now();
  glide.frame = requestAnimationFrame(stepGlide);
}

/** Where a value of the pose is being led to; undefined while the device rests. */
const pendingMockupTarget = (field: string): number | undefined => glide?.targets[field];

/** Ends the step where the device is being led. */
function settleMockupPoses(): void {
  const ended = glide;
  glide = null;
  clearTimeout(approach);
  approach = undefined;
  if (!ended) return;
  cancelAnimationFrame(ended.frame);
  place({ ...ended, now: ended.targets });
  ended.world.history.commitTransaction();
}
registerEditSettler(settleMockupPoses);

/** Lets a device come to rest by itself. */
function letGo(): void {
  if (!glide) return;
  glide.isLetGo = true;
  if (!glide.frame) settleMockupPoses();
}

interface Turn {
  layer: number;
  pressed: GestureEvent;
  mode: "waiting" | "layer" | "shift" | "turn";
  from: { posX: number; posY: number; tiltX: number; tiltY: number };
  mayTilt: boolean;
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
  const params = paramsAtPlayhead(world, host);
  const { posX, posY, tiltX, tiltY, fov, ...pose } = resolvePose(params);
  state.from = { posX, posY, tiltX, tiltY };
  // On a desk a device only spins.
  state.mayTilt = !isDeskSurface(params);
  const { away } = cameraDistances({ posX, posY, tiltX, tiltY, fov, ...pose });
  const height = Math.max(1, leftEdge(entityScreenQuad(world, state.layer)));
  state.unit = (2 * away * Math.tan((fov * Math.PI) / 360) * world.resolution) / height;
}

/** A way on the screen, as long as it is there, in the directions of a layer that may be turned or mirrored. */
function alongLayer(world: EditorWorld, layer: number, x: number, y: number): Point {
  const { a, b, c, d } = entityScreenTransform(world, layer);
  const size = Math.sqrt(Math.abs(a * d - b * c));
  return size > 0 ? applyAffine(invertAffine({ a, b, c, d, e: 0, f: 0 }), x * size, y * size) : { x, y };
}

function follow(world: EditorWorld, state: Turn, event: GestureEvent): void {
  const { layer, mode, from, unit, pressed } = state;
  const { x, y } = alongLayer(world, layer, event.clientX - pressed.clientX, event.clientY - pressed.clientY);
  if (mode === "shift") {
    const { posX, posY } = from;
    const shifted = {
      posX: clamp(posX + x * unit, -MAX_SHIFT, MAX_SHIFT),
      posY: clamp(posY - y * unit, -MAX_SHIFT, MAX_SHIFT),
    };
    easeMockupPose(world, layer, { posX, posY }, shifted);
    return;
  }
  const isSideways = Math.abs(x) >= Math.abs(y);
  const { tiltX, tiltY } = from;
  if (!event.shiftKey || isSideways)
    easeMockupPose(world, layer, { tiltY }, { tiltY: tiltY + x * DEGREES_PER_PIXEL.tiltY });
  if (state.mayTilt && (!event.shiftKey || !isSideways))
    easeMockupPose(world, layer, { tiltX }, { tiltX: tiltX + y * DEGREES_PER_PIXEL.tiltX });
}

function turnDevice(host: number) {
  return (world: EditorWorld, event: GestureEvent): void => {
    const layer = deviceLayerOf(world, host);
    if (event.type === "dragstart" && layer !== null) {
      const from = { posX: 0, posY: 0, tiltX: 0, tiltY: 0 };
      turn = { layer, pressed: event, mode: "waiting", from, mayTilt: true, unit: 0 };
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
      if (glide) letGo();
      else world.history.commitTransaction();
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
/** All turns of the wheel that follow each other are one step. */
let approach: ReturnType<typeof setTimeout> | undefined;

function zoomMockupAtPoint(
  world: EditorWorld,
  point: Point,
  { deltaY, deltaMode, ctrlKey }: WheelEvent,
): boolean {
  const [host, ...others] = selectedLayers(world);
  const layer = host === undefined || others.length ? null : deviceLayerOf(world, host);
  if (layer === null || !pointInQuad(point.x, point.y, entityScreenQuad(world, layer))) return false;
  if (!deltaY) return true;
  if (approach === undefined && !beginGestureStep(world, "Move device")) return true;
  clearTimeout(approach);
  approach = setTimeout(() => {
    approach = undefined;
    letGo();
  }, REST_MS);
  pausePlaybackOf(world, host);
  const pose = poseNow(world, host);
  const posZ = pendingMockupTarget("posZ") ?? pose.posZ;
  const { distance, away } = cameraDistances({ ...pose, posZ });
  const rate = ctrlKey ? PINCH_RATE : WHEEL_RATE;
  const next = distance - away * Math.exp(deltaY * (deltaMode ? WHEEL_LINE : 1) * rate);
  easeMockupPose(world, layer, { posZ }, { posZ: clamp(next, -150, 10) });
  return true;
}
registerAltWheelTaker(zoomMockupAtPoint);
