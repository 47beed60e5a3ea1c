/*
 * Turns presses and drags on the bare canvas into a selection. At dragstart the scene under the
 * pointer is noted for the world; each later drag event reads the rectangle from the world's
 * pointer and makes the selection match what it holds, and dragend announces the result. A drag
 * begun outside the scenes takes top-level scenes whole, while one begun inside a scene gathers
 * layers.
 */
import { type GestureEvent, VELK_DRAG_SLOP_PX } from "@canvas/input";
import { entityScreenQuad } from "@document/camera";
import {
  ancestorsOf,
  anyOf,
  attachComponent,
  ChildOf,
  detachComponent,
  detachEverywhere,
  type EditorWorld,
  hasComponent,
  noneOf,
  notifySelectionChanged,
  queryEntities,
  rootOf,
} from "@document/world/core";
import { type Bounds, type Quad, quadsOverlap } from "@document/world/geometry";
import { hasUnseenBox } from "@picture/render/draw";
import { hitTestEntity, isSeen } from "@picture/render/hit";
import { clearSecondarySelections } from "./rules";
import { leaveEnteredGroup, pickedLayer } from "./selection";

/**
 * Null means that the drag began outside every top-level scene; layersInMarquee reads a missing
 * entry the same way.
 */
const pressedScenes = new WeakMap<EditorWorld, number | null>();

function topLevelScenes(world: EditorWorld): readonly number[] {
  const { Scene, Culled, Deleted, Hidden } = world.components;
  // The wildcard leaves out scenes that have any parent.
  return queryEntities(world, [Scene, noneOf(Culled, Deleted, Hidden, ChildOf("*"))]);
}

/**
 * The names fit only a drag down and to the right. Pressed at x 100 and dragged to x 40, left is
 * 100 and right is 40, so boundsOfQuad has to sort the corners.
 */
export function marqueeQuad({ pointer }: EditorWorld): Quad {
  const { dragStartX: left, dragStartY: top, clientX: right, clientY: bottom } = pointer;
  return [
    { x: left, y: top },
    { x: right, y: top },
    { x: right, y: bottom },
    { x: left, y: bottom },
  ];
}

const boundsOfQuad = (quad: Quad): Bounds => ({
  minX: Math.min(...quad.map(({ x }) => x)),
  minY: Math.min(...quad.map(({ y }) => y)),
  maxX: Math.max(...quad.map(({ x }) => x)),
  maxY: Math.max(...quad.map(({ y }) => y)),
});

/** Whether the frames around a layer show some of what the marquee holds of it. */
function isShownWithin(world: EditorWorld, eid: number, marquee: Quad): boolean {
  let { minX, minY, maxX, maxY } = boundsOfQuad(marquee);
  const cuts = ancestorsOf(world, eid).filter((above) =>
    hasComponent(world, above, world.components.ClipsContent),
  );
  // Each pass narrows the rectangle to what is still visible. With a marquee over x 0 to 100, a
  // layer over 80 to 200 and a clipping frame over 0 to 60, minX ends at 80 and maxX at 60:
  // nothing is left.
  for (const at of [eid, ...cuts]) {
    const bounds = boundsOfQuad(entityScreenQuad(world, at));
    minX = Math.max(minX, bounds.minX);
    minY = Math.max(minY, bounds.minY);
    maxX = Math.min(maxX, bounds.maxX);
    maxY = Math.min(maxY, bounds.maxY);
  }
  // Equal edges count, so a marquee without width or height can still hold a layer.
  return minX <= maxX && minY <= maxY;
}

function layersInMarquee(world: EditorWorld): Set<number> {
  const { Cache, Interactive, Geometry, Group, Culled, Deleted, Hidden, Scene } = world.components;
  const marquee = marqueeQuad(world);
  const touches = (eid: number) => quadsOverlap(entityScreenQuad(world, eid), marquee);
  /** Whether the marquee holds something that is seen of a layer: of a group, one of its members and no gap between them. */
  const holds = (eid: number): boolean =>
    touches(eid) &&
    !hasUnseenBox(world, eid) &&
    isSeen(world, eid) &&
    isShownWithin(world, eid, marquee) &&
    (!hasComponent(world, eid, Group) || (Cache.children[eid]?.some(holds) ?? false));
  const outsideScenes = (pressedScenes.get(world) ?? null) === null;
  const found = new Set(outsideScenes ? topLevelScenes(world).filter(touches) : []);
  const layers = queryEntities(world, [Interactive, anyOf(Geometry, Group), noneOf(Culled, Deleted, Hidden)]);
  for (const eid of layers) {
    // From the empty canvas a scene is taken whole.
    if (found.has(eid) || (outsideScenes && hasComponent(world, rootOf(world, eid), Scene))) continue;
    // Where several hits resolve to one layer, the set keeps it once.
    if (holds(eid)) found.add(pickedLayer(world, eid));
  }
  return found;
}

function selectExactly(world: EditorWorld, wanted: ReadonlySet<number>): void {
  const { Selected } = world.components;
  for (const eid of queryEntities(world, [Selected]))
    if (!wanted.has(eid)) detachComponent(world, eid, Selected, false);
  for (const eid of wanted) attachComponent(world, eid, Selected, false);
}

/** Presses on the canvas below everything: drawing a marquee, and clicking to select nothing. */
export function handleCanvasGesture(world: EditorWorld, event: GestureEvent): void {
  const point = { x: event.clientX, y: event.clientY };
  if (event.type === "dragstart") {
    world.hudMode = "marquee";
    // Which scene is found doesn't matter, only whether there is one.
    const scene = topLevelScenes(world).find((eid) => hitTestEntity(world, eid, point));
    pressedScenes.set(world, scene ?? null);
  } else if (event.type === "drag" && world.hudMode === "marquee") {
    // Worked out afresh at each drag event, so layers drop out again when the marquee shrinks.
    selectExactly(world, layersInMarquee(world));
    world.cursor.update("default");
  } else if (event.type === "dragend") {
    world.hudMode = "idle";
    notifySelectionChanged(world);
  } else if (event.type === "pointerup") {
    const { dragStartX, dragStartY } = world.pointer;
    // A release this near the press counts as a click; after a longer way the marquee's selection
    // stays.
    if (Math.hypot(point.x - dragStartX, point.y - dragStartY) < VELK_DRAG_SLOP_PX) deselectAll(world);
  }
  if (world.pointer.state === "lifted") world.cursor.update("default");
}

export function deselectAll(world: EditorWorld): void {
  const { Selected, Hovering } = world.components;
  detachEverywhere(world, Selected, false);
  detachEverywhere(world, Hovering, false);
  clearSecondarySelections(world);
  leaveEnteredGroup(world);
  // Comes last, so that listeners find everything already cleared.
  notifySelectionChanged(world);
}
