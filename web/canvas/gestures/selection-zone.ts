import { type GestureEvent, isBeyondSlop } from "@canvas/input";
import {
  ancestorsOf,
  attachComponent,
  ChildOf,
  detachEverywhere,
  type EditorWorld,
  type HitRegion,
  hasComponent,
  isLive,
  noneOf,
  queryEntities,
  rootOf,
  selectedLayers,
  stackingOrderOf,
} from "@document/world/core";
import { type Point, pointInQuad } from "@document/world/geometry";
import {
  hidesWhatIsBehind,
  hitTestEntity,
  isPointInEntityBox,
  isSeenAt,
  type PassThroughTest,
} from "@picture/render/hit";
import { pickedLayer, pressLayer, SECONDARY_BUTTON } from "./selection";

/** Whether a layer is another one or lies in it. */
const isWithin = (world: EditorWorld, eid: number, container: number): boolean =>
  eid === container || ancestorsOf(world, eid).includes(container);

/** Whether the ground of a scene in front hides a layer at a point. The ground itself can't be picked. */
function isBehindScene(world: EditorWorld, layer: number, point: Point): boolean {
  const { Deleted, Hidden, Scene } = world.components;
  const own = rootOf(world, layer);
  const covering = queryEntities(world, [Scene, noneOf(Deleted, Hidden, ChildOf("*"))]).filter(
    (scene) => scene !== own && hidesWhatIsBehind(world, scene) && isPointInEntityBox(world, scene, point),
  );
  if (covering.length === 0) return false;
  const order = stackingOrderOf(world, null);
  return covering.some((scene) => order.indexOf(scene) > order.indexOf(own));
}
export const passesBehindScene: PassThroughTest = (world, { target }, _index, point) =>
  target.kind === "entity" && isBehindScene(world, target.id, point);

/** What was looked for last, from a region downwards. Each region at a point asks again, from where the last one stood. */
let lastSearch: { regions: readonly HitRegion[]; x: number; y: number; from: number; at: number } | null =
  null;

/** The frontmost layer below a region of which something is seen at a point: its region's index, or -1. */
function seenBelow(world: EditorWorld, index: number, point: Point): number {
  const { hitRegions: regions } = world;
  const { x, y } = point;
  const last = lastSearch;
  if (last?.regions === regions && last.x === x && last.y === y && last.at < index && index <= last.from)
    return last.at;
  let at = index - 1;
  while (at >= 0) {
    const { target } = regions[at];
    if (target.kind === "entity" && isAt(world, target.id, point) && isSeenAt(world, target.id, point)) break;
    at -= 1;
  }
  lastSearch = { regions, x, y, from: index, at };
  return at;
}

/** The regions are those of the last picture: a layer may be gone since. */
const isAt = (world: EditorWorld, layer: number, point: Point): boolean =>
  isLive(world, layer) && hitTestEntity(world, layer, point) && !isBehindScene(world, layer, point);

/** The frontmost layer below a region at a point. One of which nothing is seen there counts only where no other lies. */
function layerBelow(world: EditorWorld, index: number, point: Point): number | null {
  const seen = seenBelow(world, index, point);
  for (let at = seen < 0 ? index - 1 : seen; at >= 0; at -= 1) {
    const { target } = world.hitRegions[at];
    if (target.kind === "entity" && (at === seen || isAt(world, target.id, point))) return target.id;
  }
  return null;
}

/** Where nothing is seen of a layer, such as between the members of a group, it lets presses through to what is seen below. */
export const passesUnseenLayer: PassThroughTest = (world, { target }, index, point) =>
  target.kind === "entity" && !isSeenAt(world, target.id, point) && seenBelow(world, index, point) >= 0;

/** Whether a part of the display, such as the name of a scene, lies below a region at a point. */
function isChipBelow(world: EditorWorld, index: number, { x, y }: Point): boolean {
  // The display is drawn over all layers.
  for (let at = index - 1; at > 0; at -= 1) {
    const { target } = world.hitRegions[at];
    if (target.kind !== "hud") return false;
    if (target.id !== "canvas" && pointInQuad(x, y, target.quad)) return true;
  }
  return false;
}

/** How much of the screen a layer's bounds take. */
function extent(world: EditorWorld, eid: number): number {
  const { minX, minY, maxX, maxY } = world.components.WorldBounds;
  return (maxX[eid] - minX[eid]) * (maxY[eid] - minY[eid]);
}

/** Whether a layer is the ground of a selected scene: it fills it, and nobody tells the two apart. */
function isGroundOfSelected(world: EditorWorld, layer: number): boolean {
  const { minX, minY, maxX, maxY } = world.components.WorldBounds;
  const { Scene, Selected } = world.components;
  return ancestorsOf(world, layer).some(
    (scene) =>
      hasComponent(world, scene, Selected) &&
      hasComponent(world, scene, Scene) &&
      minX[layer] <= minX[scene] + 1 &&
      minY[layer] <= minY[scene] + 1 &&
      maxX[layer] >= maxX[scene] - 1 &&
      maxY[layer] >= maxY[scene] - 1,
  );
}

/**
 * The selection's frame takes presses in its gaps, on what fills a selected scene, and on a selected layer that a larger one covers. Anywhere
 * else the layer under the pointer hears of them: one of many, a layer inside a selected scene, a title on the
 * selected film behind it.
 */
export const passesSelectionFrame: PassThroughTest = (world, { target }, index, point) => {
  if (target.id !== "selection") return false;
  // Between several selected scenes may stand another one's name.
  if (isChipBelow(world, index, point)) return true;
  const below = layerBelow(world, index, point);
  if (below === null) return false;
  if (hasComponent(world, below, world.components.Selected)) return true;
  if (isGroundOfSelected(world, below)) return false;
  return !selectedLayers(world).some(
    (eid) =>
      hitTestEntity(world, eid, point) &&
      !isWithin(world, below, eid) &&
      // A mask may be larger than the layer that it lies in.
      (isWithin(world, eid, below) || extent(world, eid) <= extent(world, below)),
  );
};

/** What lies in front of the selection at a point of its frame. */
function layerInFront(world: EditorWorld, point: Point): number | null {
  const layer = layerBelow(world, world.hitRegions.length, point);
  if (layer === null) return null;
  const picked = pickedLayer(world, layer);
  // Around a member that was selected elsewhere lies its closed group.
  return selectedLayers(world).some((eid) => isWithin(world, eid, picked)) ? null : picked;
}

/**
 * A drag on the selection's frame moves the selection, whatever lies in front of it there. A click is about what
 * the person sees, and so is the menu of a secondary press.
 */
export function pickThroughFrame(world: EditorWorld, event: GestureEvent): void {
  const { target, type, button } = event;
  if (target.id !== "selection") return;
  const { Hovering } = world.components;
  const point = { x: event.clientX, y: event.clientY };
  if (type === "pointermove" || type === "pointerleave") {
    detachEverywhere(world, Hovering, false);
    const isFree = type === "pointermove" && world.pointer.state === "lifted";
    const pointed = isFree ? layerInFront(world, point) : null;
    if (pointed !== null) attachComponent(world, pointed, Hovering, false);
    return;
  }
  const opensMenu = type === "dragstart" && button === SECONDARY_BUTTON;
  if (!opensMenu && (type !== "click" || isBeyondSlop(world, event))) return;
  const picked = layerInFront(world, point);
  if (picked !== null) pressLayer(world, picked, event);
}
