/*
 * Keeps which scene is shown alone and moves the camera and the dim to match. enterFocus replaces
 * the single shared focus record and starts a flight; exitFocus only clears the scene in it, so
 * that the dim can fade out before the record is dropped. updateFocusView is the frame step, and
 * its order matters: it settles which scene is meant, refits if sizes changed, advances the
 * flight, clamps the camera and then moves the dim. A record belongs to one world, and calls for
 * another world find no focus.
 */
import { clampCamera, sceneRect } from "@document/camera";
import {
  activateScene,
  ancestorsOf,
  type EditorWorld,
  entityExists,
  hasComponent,
  noneOf,
  parentOf,
  queryEntities,
  rootOf,
  saveWorldState,
  selectEntitiesOnly,
  selectedLayers,
  selectOnly,
} from "@document/world/core";
import type { Box } from "@ground/basics";

/** Room that stays around the scene: its label above, the tools below. In CSS pixels. */
const MARGIN = { side: 24, top: 44, bottom: 68 };
const FLIGHT_MS = 350;
/**
 * In seconds: after this time about 63% of the way to the target dim is covered.
 */
const DIM_TIME_CONSTANT = 0.09;
const GRACE_MS = 1000;
export const FULL_DIM = 0.85;

/**
 * A camera without rotation: a screen position is the world position times scale, plus e or f.
 */
interface View {
  scale: number;
  e: number;
  f: number;
}

/** The area into which the scene is fitted, and the scale at which it fits. */
interface FitViewport {
  scale: number;
  left: number;
  top: number;
  width: number;
  height: number;
}

interface Focus {
  world: EditorWorld;
  /** Null once focus has ended, while the dim fades out. */
  scene: number | null;
  /**
   * Outlives scene, so that the fade-out still knows which area to leave clear.
   */
  shown: number;
  /** Finds the scene again when its template makes it anew. */
  key: string | null;
  /**
   * Null until the first fit succeeds; the camera isn't clamped before that.
   */
  viewport: FitViewport | null;
  /**
   * The sizes at the last fit, against which later frames detect a change.
   */
  fitted: { container: string; width: number; height: number };
  flight: { from: View; to: View; start: number } | null;
  dim: number;
  /**
   * When the scene was first found missing, or null while it is there.
   */
  lostSince: number | null;
}

/** One scene of the page can be shown alone. */
let focus: Focus | null = null;

const focusIn = (world: EditorWorld): Focus | null => (focus?.world === world ? focus : null);
export const focusedScene = (world: EditorWorld): number | null => focusIn(world)?.scene ?? null;

/**
 * Only a scene at the top level that has geometry and isn't deleted qualifies.
 */
export function canFocus(world: EditorWorld, eid: number): boolean {
  const { Deleted, Geometry, Scene } = world.components;
  return (
    entityExists(world, eid) &&
    hasComponent(world, eid, Scene) &&
    hasComponent(world, eid, Geometry) &&
    !hasComponent(world, eid, Deleted) &&
    parentOf(world, eid) === null
  );
}

export const isShown = (world: EditorWorld, eid: number): boolean =>
  canFocus(world, eid) &&
  !hasComponent(world, eid, world.components.Hidden) &&
  world.components.Computed.visibility[eid] !== 0;

const keyOf = (world: EditorWorld, eid: number): string | null =>
  hasComponent(world, eid, world.components.Key) ? world.components.Key[eid] || null : null;

const selectedIn = (world: EditorWorld, scene: number): number[] =>
  selectedLayers(world).filter((eid) => eid !== scene && ancestorsOf(world, eid).includes(scene));

/**
 * Shows one scene alone: the view flies to it and stays with it, and everything else is dimmed. One works inside it,
 * so that keys and drags would change unseen what is selected elsewhere, and the scene itself.
 */
export function enterFocus(world: EditorWorld, scene: number): void {
  if (!canFocus(world, scene)) return;
  // Layers outside the scene, and the scene itself, leave the selection before keys and drags can
  // reach them.
  selectEntitiesOnly(world, selectedIn(world, scene));
  showAlone(world, scene);
}

/**
 * Leaves the selection as it is, which followSelection relies on. The dim carries over from an
 * earlier focus, so going from one scene to another doesn't flash. The record must be in place
 * before startFocusFit, which writes the flight into it.
 */
function showAlone(world: EditorWorld, scene: number): void {
  focus = {
    world,
    scene,
    shown: scene,
    key: keyOf(world, scene),
    viewport: null,
    fitted: { container: "", width: 0, height: 0 },
    flight: null,
    dim: focusIn(world)?.dim ?? 0,
    lostSince: null,
  };
  activateScene(world, scene);
  startFocusFit(world, scene, false);
}

export function exitFocus(world: EditorWorld): void {
  const current = focusIn(world);
  if (!current) return;
  current.scene = null;
  // The camera stays where the flight had brought it.
  current.flight = null;
}

const containerOf = (world: EditorWorld): HTMLElement | null => world.canvas?.parentElement ?? null;
const containerSize = (world: EditorWorld): string => {
  const container = containerOf(world);
  return `${container?.clientWidth} ${container?.clientHeight}`;
};

/**
 * Gives null if the margins leave no room. A scene of 1600 by 900 in a container of 800 by 600 has
 * 752 by 488 to fill, so the scale is the smaller of 0.47 and 0.542.
 */
function fitViewport(world: EditorWorld, { width, height }: Box): FitViewport | null {
  const container = containerOf(world);
  if (!container) return null;
  const roomX = container.clientWidth - 2 * MARGIN.side;
  const roomY = container.clientHeight - MARGIN.top - MARGIN.bottom;
  if (roomX <= 0 || roomY <= 0) return null;
  const scale = Math.max(0.01, Math.min(roomX / width, roomY / height));
  return { scale, left: MARGIN.side, top: MARGIN.top, width: roomX, height: roomY };
}

/** Brings the scene into the view's middle, in a flight or at once. */
export function startFocusFit(world: EditorWorld, scene: number, jump: boolean): void {
  const current = focusIn(world);
  const place = sceneRect(world, scene);
  const viewport = place && fitViewport(world, place);
  if (!current || !viewport) return;
  const { x, y, width, height } = place;
  const { scale } = viewport;
  const { camera, timestamp } = world;
  const reduced = matchMedia("(prefers-reduced-motion: reduce)").matches;
  current.viewport = viewport;
  current.fitted = { container: containerSize(world), width, height };
  // The target puts the scene's middle on the middle of the room. With x = 1000, width 1600 and
  // scale 0.47, e is 400 - 846 = -446, which places the left edge at 24. A jump is a flight whose
  // start lies a full duration back, so the next call of fly completes it.
  current.flight = {
    from: { scale: Math.hypot(camera.a, camera.b) || 1, e: camera.e, f: camera.f },
    to: {
      scale,
      e: viewport.left + viewport.width / 2 - (x + width / 2) * scale,
      f: viewport.top + viewport.height / 2 - (y + height / 2) * scale,
    },
    start: timestamp.now - (jump || reduced ? FLIGHT_MS : 0),
  };
}

/**
 * Slow at both ends: 0.25 gives 0.0625, 0.5 gives 0.5 and 0.75 gives 0.9375.
 */
const easeInOut = (t: number) => (t < 0.5 ? 4 * t ** 3 : 1 - (2 - 2 * t) ** 3 / 2);

function refitWhenResized(world: EditorWorld, current: Focus): void {
  const { scene, fitted } = current;
  // A change during a flight isn't lost: the sizes are compared again once it has ended.
  if (scene === null || current.flight) return;
  const { width, height } = sceneRect(world, scene) ?? fitted;
  const grew = Math.abs(width - fitted.width) > 0.5 || Math.abs(height - fitted.height) > 0.5;
  // A scene that changed size is followed in a flight; a resized container alone makes the view
  // jump, so that it keeps up.
  if (grew || containerSize(world) !== fitted.container) startFocusFit(world, scene, !grew);
}

function fly(world: EditorWorld, current: Focus): void {
  const { flight } = current;
  if (!flight) return;
  const passed = Math.min(1, Math.max(0, (world.timestamp.now - flight.start) / FLIGHT_MS));
  const t = easeInOut(passed);
  const between = (part: keyof View) => flight.from[part] + (flight.to[part] - flight.from[part]) * t;
  const scale = between("scale");
  world.camera = { a: scale, b: 0, c: 0, d: scale, e: between("e"), f: between("f") };
  if (passed < 1) return;
  // Ending the flight lets the clamp take over, and the state is saved once instead of in every
  // frame.
  current.flight = null;
  saveWorldState(world);
}

/** Keeps the person from zooming or panning away from the scene. */
export function clampFocusCamera(world: EditorWorld): void {
  const current = focusIn(world);
  const { scene, viewport, flight } = current ?? {};
  // During a flight the camera may be far from the scene, and clamping would cut the movement
  // short.
  if (scene == null || !viewport || flight || !isShown(world, scene)) return;
  const { camera } = world;
  const rect = sceneRect(world, scene);
  if (!rect) return;
  // Zooming in is free, but the scale can't fall below the one at which the scene fits.
  const scale = Math.max(Math.hypot(camera.a, camera.b), viewport.scale);
  // Works out the camera's shift along one axis. A scene that fits is centred, and the 0.01
  // absorbs rounding at the exact fit. A larger one may move as long as it leaves no gap: covering
  // 1504 in a room of 752 from 24, its leading edge stays between -728 and 24.
  const place = (shift: number, start: number, room: number, position: number, length: number) => {
    const covered = length * scale;
    if (covered <= room + 0.01) return start + (room - covered) / 2 - position * scale;
    const leading = shift + position * scale;
    return Math.min(start, Math.max(start + room - covered, leading)) - position * scale;
  };
  const e = place(camera.e, viewport.left, viewport.width, rect.x, rect.width);
  const f = place(camera.f, viewport.top, viewport.height, rect.y, rect.height);
  world.camera = { a: scale, b: 0, c: 0, d: scale, e, f };
}

/** What is selected is what one works on: the focus goes along to its scene, or ends where it lies in none. */
function followSelection(world: EditorWorld, scene: number): void {
  const roots = selectedLayers(world).map((eid) => rootOf(world, eid));
  // An empty selection changes nothing, and one selected layer in the scene is enough to stay.
  if (!roots.length || roots.includes(scene)) return;
  if (canFocus(world, roots[0])) showAlone(world, roots[0]);
  else exitFocus(world);
}

/** Follows the scene when its template makes it anew, and ends the focus when it is gone for good. */
function keepFocusTarget(world: EditorWorld, current: Focus): void {
  const { scene, key } = current;
  if (scene === null) return;
  const { Deleted, Key, Scene, Selected } = world.components;
  // A scene whose key has changed counts as lost, even though the entity is still there.
  const isKept = canFocus(world, scene) && (key === null || keyOf(world, scene) === key);
  if (!isKept) {
    const keyed = key === null ? [] : queryEntities(world, [Key, Scene, noneOf(Deleted)]);
    const again = keyed.find((eid) => Key[eid] === key);
    if (again === undefined) {
      // Set only once, so that the grace period runs from the first frame without the scene.
      current.lostSince ??= world.timestamp.now;
      if (world.timestamp.now - current.lostSince > GRACE_MS) exitFocus(world);
      return;
    }
    current.scene = again;
    // The selection moves to the new entity too, or followSelection would look at the old one.
    if (entityExists(world, scene) && hasComponent(world, scene, Selected)) selectOnly(world, again);
    activateScene(world, again);
  }
  // Read anew each time, so that a key given after focus began is known if the scene is lost
  // later.
  current.key = keyOf(world, current.scene ?? scene);
  current.lostSince = null;
  followSelection(world, current.scene ?? scene);
}

/** One frame of the focus. */
export function updateFocusView(world: EditorWorld): Focus | null {
  const before = focusIn(world);
  if (!before) return null;
  keepFocusTarget(world, before);
  // Following the selection may have put a new record in place, and the rest of the frame must
  // work on that one.
  const current = focusIn(world) ?? before;
  refitWhenResized(world, current);
  fly(world, current);
  clampCamera(world);
  // Limited to a tenth of a second, so that a long pause doesn't finish the fade in one frame.
  const seconds = Math.min(0.1, Math.max(0, (world.timestamp.delta || 16) / 1000));
  const target = current.scene === null ? 0 : FULL_DIM;
  // Covers a share of the remaining way that depends on the time passed: 16 ms give about 16%, so
  // a first frame goes from 0 to about 0.14.
  current.dim += (target - current.dim) * (1 - Math.exp(-seconds / DIM_TIME_CONSTANT));
  // The steps shrink without arriving, and the record is dropped only at exactly 0.
  if (Math.abs(current.dim - target) < 0.005) current.dim = target;
  if (current.scene !== null) current.shown = current.scene;
  else if (current.dim === 0) focus = null;
  return current;
}
