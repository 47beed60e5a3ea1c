import {
  type EditorWorld,
  GeometryKind,
  hasComponent,
  parentOf,
  stackingOrderOf,
} from "@document/world/core";
import type { Point } from "@document/world/geometry";
import { createSlots } from "@ground/basics";
import { outlineOf } from "@picture/paint";
import { pathOverflow } from "@picture/shape";
import { hasTextPath, isNearTextPath, textPathHitSlack } from "@picture/text";

/** Canvas pixels across which the line of a path can be picked. */
const LINE_REACH = 8;
const MAX_ANCESTORS = 64;

type Unproject = (world: EditorWorld, eid: number, point: Point) => Point;
/** For whoever tilts layers in space: brings a point of the canvas into the flat space of a layer. */
export const flatPlane = createSlots<{
  unproject: Unproject | null;
  /** Whether any layer of the world is tilted. */
  isNeeded(world: EditorWorld): boolean;
}>("flat plane", { unproject: null, isNeeded: () => false });

/** A point of the canvas where it lies on the layer's flat plane. */
export const toFlatPlane = (world: EditorWorld, eid: number, point: Point): Point =>
  flatPlane.unproject ? flatPlane.unproject(world, eid, point) : point;

/** Whether layers lie in a shape that doesn't cut them off: they belong to it also where they reach out. */
function holdsLayersFreely(world: EditorWorld, eid: number): boolean {
  const { Cache, ClipsContent, Group, Scene } = world.components;
  const children = Cache.children[eid];
  if (!children?.length) return false;
  // A group's box holds those in it, but not what reaches out of these.
  if (hasComponent(world, eid, Group)) return children.some((child) => holdsLayersFreely(world, child));
  return !hasComponent(world, eid, ClipsContent) && !hasComponent(world, eid, Scene);
}

/** Lines, texts along them, and shapes with layers in them can be picked from beside their bounds. */
export const reachesBeyondBounds = (world: EditorWorld, eid: number): boolean =>
  world.components.Geometry[eid] === GeometryKind.PATH ||
  world.components.TextPath.path[eid] !== undefined ||
  holdsLayersFreely(world, eid);

/** Whether a point in canvas pixels lies on the layer. */
export function hitTestEntity(world: EditorWorld, eid: number, point: Point): boolean {
  return isOnLayer(world, eid, point) || isOnMemberBeside(world, eid, point);
}

/** What lies in a shape may reach out of it, and what is tilted in a group is seen outside the group's flat box. */
function isOnMemberBeside(world: EditorWorld, eid: number, point: Point): boolean {
  const isTilted = flatPlane.isNeeded(world) && hasComponent(world, eid, world.components.Group);
  return (isTilted || holdsLayersFreely(world, eid)) && isOnSeenMember(world, eid, point);
}

function isOnSeenMember(world: EditorWorld, eid: number, point: Point): boolean {
  const { Cache, Computed, Hidden } = world.components;
  return (Cache.children[eid] ?? []).some(
    (member) =>
      Computed.visibility[member] !== 0 &&
      Computed.opacity[member] !== 0 &&
      !hasComponent(world, member, Hidden) &&
      hitTestEntity(world, member, point) &&
      showsAt(world, member, point),
  );
}

function isOnLayer(world: EditorWorld, eid: number, point: Point): boolean {
  const { x, y } = flatPlane.isNeeded(world) ? toFlatPlane(world, eid, point) : point;
  const { Computed, Geometry, WorldBounds: bounds, WorldTransform } = world.components;
  const kind = Geometry[eid];
  const isPath = kind === GeometryKind.PATH;
  const followsPath = kind === GeometryKind.TEXT && hasTextPath(world, eid);
  let slack = 0;
  let scale = 1;
  if (isPath) {
    scale = Math.max(1e-6, Math.hypot(WorldTransform.a[eid] ?? 1, WorldTransform.b[eid] ?? 0));
    slack = pathHitSlack(world, eid, scale);
  } else if (followsPath) {
    slack = textPathHitSlack(world, eid);
  }
  const reach = slack * scale;
  if (x < bounds.minX[eid] - reach || x > bounds.maxX[eid] + reach) return false;
  if (y < bounds.minY[eid] - reach || y > bounds.maxY[eid] + reach) return false;

  const local = toBox(world, eid, x, y);
  const width = seenWidth(world, eid);
  const height = Computed.height[eid] ?? 0;
  if (!local || !isWithin(local, width, height, slack)) return false;
  if (isRounded(world, eid) && !isInOutline(world, eid, local)) return false;
  if (kind === GeometryKind.ELLIPSE && width > 0 && height > 0) {
    if ((local.x / (width / 2) - 1) ** 2 + (local.y / (height / 2) - 1) ** 2 > 1) return false;
  }
  if (isPath && !hitTestVectorPath(world, eid, local.x, local.y, scale)) return false;
  if (followsPath && !isNearTextPath(world, eid, local.x, local.y)) return false;
  return isShownThere(world, eid, point);
}

/** A text that changes over time keeps the width of its box, whatever it shows. */
const seenWidth = ({ components: { Computed, TextCache } }: EditorWorld, eid: number): number => {
  const reach = TextCache.reach[eid];
  return reach ? reach.right - reach.left : (Computed.width[eid] ?? 0);
};

/** The point relative to the corner of the layer's box, in its own units; null for a layer without an area. */
function toBox(world: EditorWorld, eid: number, x: number, y: number): Point | null {
  const { Computed, TextCache, WorldTransform: m } = world.components;
  const a = m.a[eid] ?? 1;
  const b = m.b[eid] ?? 0;
  const c = m.c[eid] ?? 0;
  const d = m.d[eid] ?? 1;
  const determinant = a * d - b * c;
  if (!determinant) return null;
  const dx = x - (m.e[eid] ?? 0);
  const dy = y - (m.f[eid] ?? 0);
  return {
    x: (d * dx - c * dy) / determinant - (Computed.originX[eid] ?? 0) - (TextCache.reach[eid]?.left ?? 0),
    y: (a * dy - b * dx) / determinant - (Computed.originY[eid] ?? 0),
  };
}

const isWithin = ({ x, y }: Point, width: number, height: number, slack: number) =>
  x >= -slack && x <= width + slack && y >= -slack && y <= height + slack;

export function isPointInEntityBox(world: EditorWorld, eid: number, { x, y }: Point): boolean {
  const { Computed } = world.components;
  const local = toBox(world, eid, x, y);
  return local !== null && isWithin(local, seenWidth(world, eid), Computed.height[eid] ?? 0, 0);
}

function hasVisiblePaint(world: EditorWorld, paints: readonly number[] | undefined): boolean {
  if (paints)
    for (const paint of paints) if (!hasComponent(world, paint, world.components.Hidden)) return true;
  return false;
}

/** How far a path can be picked beyond its box: its outline, the line's mitres, and half the width that a pointer needs. */
function pathHitSlack(world: EditorWorld, eid: number, scale: number): number {
  const { Cache, Computed, StrokeStyle } = world.components;
  const width = Cache.strokes[eid]?.length ? (Computed.strokeWidth[eid] ?? 1) : 0;
  const line = width * Math.max(1, (StrokeStyle.miterLimit[eid] ?? 3) / 2) + LINE_REACH / scale;
  return pathOverflow(world, eid) + line;
}

let probe: OffscreenCanvasRenderingContext2D | null | undefined;

function probeContext(): OffscreenCanvasRenderingContext2D | null {
  if (probe === undefined)
    probe = typeof OffscreenCanvas === "undefined" ? null : new OffscreenCanvas(1, 1).getContext("2d");
  return probe;
}

function isRounded(world: EditorWorld, eid: number): boolean {
  const { Computed, Geometry, MixedCornerRadius } = world.components;
  if (Geometry[eid] !== GeometryKind.RECT) return false;
  return (Computed.cornerRadius[eid] ?? 0) > 0 || hasComponent(world, eid, MixedCornerRadius);
}

/** Whether a point relative to a shape's corner lies in what it fills; so it does in a layer that is no shape. */
function isInOutline(world: EditorWorld, eid: number, { x, y }: Point): boolean {
  const context = probeContext();
  const outline = context && outlineOf(world, eid);
  return !outline || context.isPointInPath(outline.path, x, y, outline.rule);
}

/**
 * Whether a layer has something to see at a point that lies on it: a group only where a member does, a shape without fills on
 * its line.
 */
export function showsAt(world: EditorWorld, eid: number, point: Point): boolean {
  const { Cache, Generating, Group, WorldTransform } = world.components;
  const isGroup = hasComponent(world, eid, Group);
  // Glass frosts what is behind it, and a picture that is being made glows.
  const isFilled =
    hasVisiblePaint(world, Cache.fills[eid]) ||
    hasVisiblePaint(world, Cache.effects[eid]) ||
    hasComponent(world, eid, Generating);
  if (!isGroup && (isFilled || !outlineOf(world, eid))) return true;
  if (isOnSeenMember(world, eid, point)) return true;
  const flat = toFlatPlane(world, eid, point);
  const local = isGroup ? null : toBox(world, eid, flat.x, flat.y);
  const scale = Math.max(1e-6, Math.hypot(WorldTransform.a[eid] ?? 1, WorldTransform.b[eid] ?? 0));
  return local !== null && hitTestVectorPath(world, eid, local.x, local.y, scale);
}

/** Whether a frame that cuts off its contents shows them at a point of its plane. */
function isInFrame(world: EditorWorld, frame: number, point: Point): boolean {
  if (!isPointInEntityBox(world, frame, point)) return false;
  const isPlain = world.components.Geometry[frame] === GeometryKind.RECT && !isRounded(world, frame);
  const local = isPlain ? null : toBox(world, frame, point.x, point.y);
  return !local || isInOutline(world, frame, local);
}

function hitTestVectorPath(world: EditorWorld, eid: number, x: number, y: number, scale: number): boolean {
  const { Cache, Computed } = world.components;
  const probe = probeContext();
  const outline = probe && outlineOf(world, eid);
  if (!outline) return true;
  if (hasVisiblePaint(world, Cache.fills[eid]) && probe.isPointInPath(outline.path, x, y, outline.rule))
    return true;
  const width = hasVisiblePaint(world, Cache.strokes[eid]) ? (Computed.strokeWidth[eid] ?? 1) : 0;
  probe.lineWidth = Math.max(width, LINE_REACH / scale);
  probe.lineJoin = "round";
  probe.lineCap = "round";
  return probe.isPointInStroke(outline.path, x, y);
}

/**
 * Whether a mask shows the layer that it lies in at a point on that layer's plane. Those that cover by their picture may be soft,
 * and reach as far as they draw: only where one surely doesn't lie, nothing is seen.
 */
function isOnMask(world: EditorWorld, mask: number, { x, y }: Point): boolean {
  const { Cache, Computed, Hidden, MaskMode } = world.components;
  if (Computed.visibility[mask] === 0 || hasComponent(world, mask, Hidden)) return true;
  if (MaskMode[mask] !== 1 && outlineOf(world, mask)) {
    const local = toBox(world, mask, x, y);
    return !local || isInOutline(world, mask, local);
  }
  const reachesOut = [Cache.effects, Cache.shadows, Cache.strokes].some((list) => list[mask]?.length);
  return reachesOut || isPointInEntityBox(world, mask, { x, y });
}

/** Whether the masks of a layer, and all frames around it that cut off their contents, show this point of the canvas. */
function isShownThere(world: EditorWorld, eid: number, point: Point): boolean {
  const { Cache, ClipsContent } = world.components;
  let at: number | null = eid;
  // A mask is picked wherever it lies.
  let isMask = false;
  for (let level = 0; at !== null && level < MAX_ANCESTORS; level++) {
    const masks: readonly number[] = Cache.masks[at] ?? [];
    const clips = at !== eid && hasComponent(world, at, ClipsContent);
    if (clips || (masks.length && !isMask)) {
      const flat = toFlatPlane(world, at, point);
      if (clips && !isInFrame(world, at, flat)) return false;
      if (!isMask && !masks.every((mask) => isOnMask(world, mask, flat))) return false;
    }
    isMask = hasComponent(world, at, world.components.IsMask);
    at = parentOf(world, at);
  }
  return true;
}

/** The top-level frame under a point in world units. */
export function findRootShapeAt(world: EditorWorld, x: number, y: number): number | null {
  const { Computed, Culled, Hidden, LocalTransform: m, Scene } = world.components;
  // Where scenes overlap, the one that is seen.
  for (const scene of stackingOrderOf(world, null).toReversed()) {
    if (
      !hasComponent(world, scene, Scene) ||
      hasComponent(world, scene, Culled) ||
      hasComponent(world, scene, Hidden)
    )
      continue;
    const acrossX = (m.a[scene] ?? 1) * (Computed.width[scene] ?? 0);
    const acrossY = (m.b[scene] ?? 0) * (Computed.width[scene] ?? 0);
    const downX = (m.c[scene] ?? 0) * (Computed.height[scene] ?? 0);
    const downY = (m.d[scene] ?? 1) * (Computed.height[scene] ?? 0);
    const dx = x - (m.e[scene] ?? 0);
    const dy = y - (m.f[scene] ?? 0);
    if (dx < Math.min(0, acrossX) + Math.min(0, downX) || dx > Math.max(0, acrossX) + Math.max(0, downX))
      continue;
    if (dy < Math.min(0, acrossY) + Math.min(0, downY) || dy > Math.max(0, acrossY) + Math.max(0, downY))
      continue;
    return scene;
  }
  return null;
}

/**
 * A scene on the canvas itself and those in it that lie under a point of the canvas, in device pixels, from the outermost
 * in. `isOpen` leaves some out.
 */
export function findScenesAt(
  world: EditorWorld,
  root: number,
  point: Point,
  isOpen: (scene: number) => boolean = () => true,
): number[] {
  const { Cache, Computed, Group, Hidden, Scene } = world.components;
  const sceneIn = (holder: number): number | null => {
    for (const child of (Cache.children[holder] ?? []).toReversed()) {
      if (hasComponent(world, child, Hidden) || Computed.visibility[child] === 0) continue;
      if (hasComponent(world, child, Scene)) {
        if (isOpen(child) && hitTestEntity(world, child, point)) return child;
      } else if (hasComponent(world, child, Group)) {
        const found = sceneIn(child);
        if (found !== null) return found;
      }
    }
    return null;
  };
  const path: number[] = [];
  for (let at: number | null = root; at !== null; at = sceneIn(at)) path.push(at);
  return path;
}

/** The innermost scene under a point in world units: what is drawn there goes into it. */
export function findSceneAt(world: EditorWorld, x: number, y: number): number | null {
  const root = findRootShapeAt(world, x, y);
  if (root === null) return null;
  const { camera, resolution } = world;
  const point = {
    x: (camera.a * x + camera.c * y + camera.e) * resolution,
    y: (camera.b * x + camera.d * y + camera.f) * resolution,
  };
  return findScenesAt(world, root, point).at(-1) ?? root;
}
