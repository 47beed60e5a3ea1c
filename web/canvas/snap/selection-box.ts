import { canvasToScreen, entityScreenQuad, entityScreenTransform, isTilted } from "@document/camera";
import {
  adjustmentOf,
  matrixAtRest,
  boxAtRest as ownBoxAtRest,
  surroundingsAtRest,
  withReach,
} from "@document/transforms";
import {
  anyOf,
  ChildOf,
  type EditorWorld,
  hasComponent,
  noneOf,
  parentOf,
  queryEntities,
  selectedLayers,
} from "@document/world/core";
import {
  type Affine,
  type Bounds,
  decomposeAffine,
  multiplyAffine,
  type Point,
  rotationAffine,
  scaleAffine,
  skewAffine,
  transformedRectQuad,
  translationAffine,
} from "@document/world/geometry";

/** The frame around the selection: `mat` maps 0..width × 0..height to device pixels. */
export interface SelectionBox {
  mat: Affine;
  width: number;
  height: number;
}

/** Where a layer was when a drag began; every step of the drag starts from here. */
export interface TransformSnapshot {
  /** Its own place at rest, as it is stored. */
  localTransform: Affine;
  /** The space in which that counts: its parent's, with what adjustment layers add. */
  parentTransform: Affine;
  /** The same without what entrances and exits add to the layers around it for a while. */
  parentAtRest: Affine;
  width: number;
  height: number;
  scaleX: number;
  scaleY: number;
}

const exclusions = new Set<(world: EditorWorld, eid: number) => boolean>();

/** Layers that a feature keeps off the canvas for now have no frame, no outline and no picking either. */
export function registerCanvasExclusion(test: (world: EditorWorld, eid: number) => boolean): () => void {
  exclusions.add(test);
  return () => exclusions.delete(test);
}

export function isExcludedFromCanvas(world: EditorWorld, eid: number): boolean {
  for (const test of exclusions) if (test(world, eid)) return true;
  return false;
}

/** The selected layers that have a frame on the canvas; a sequence fills its scene and has none. */
export function framedLayers(world: EditorWorld): readonly number[] {
  const { Sequential } = world.components;
  return selectedLayers(world).filter(
    (eid) => !hasComponent(world, eid, Sequential) && !isExcludedFromCanvas(world, eid),
  );
}

export function measureSelectionBox(world: EditorWorld): SelectionBox | null {
  const layers = framedLayers(world);
  if (layers.length === 0) return null;
  if (layers.length === 1) return boxOfLayer(world, layers[0]);
  const { minX, minY, maxX, maxY } = world.components.WorldBounds;
  return boxAround(
    layers.map((eid) =>
      // One that was just made hasn't been placed yet.
      isTilted(world, eid) || minX[eid] === undefined
        ? entityScreenQuad(world, eid)
        : [
            { x: minX[eid], y: minY[eid] },
            { x: maxX[eid], y: maxY[eid] },
          ],
    ),
  );
}

/** The box of a layer in its own space, as it is seen at this moment. */
function boxNow(world: EditorWorld, eid: number): Bounds {
  const { originX, originY, width, height } = world.components.Computed;
  const [minX, minY] = [originX[eid] ?? 0, originY[eid] ?? 0];
  const box = { minX, minY, maxX: minX + (width[eid] ?? 0), maxY: minY + (height[eid] ?? 0) };
  return withReach(world, eid, box);
}

/**
 * Keeps the layer's rotation, skew and mirroring; the amount of its scale goes into the size. `matrix` takes the layer's
 * points to device pixels.
 */
function boxOfLayer(
  world: EditorWorld,
  eid: number,
  matrix = entityScreenTransform(world, eid),
  own = boxNow(world, eid),
): SelectionBox {
  const origin = translationAffine(own.minX, own.minY);
  const parts = decomposeAffine(multiplyAffine(matrix, origin));
  const unscaled = [
    rotationAffine(parts.rotation),
    skewAffine(parts.skewX, parts.skewY),
    scaleAffine(Math.sign(parts.scaleX) || 1, Math.sign(parts.scaleY) || 1),
  ];
  return {
    mat: unscaled.reduce(multiplyAffine, translationAffine(parts.x, parts.y)),
    width: (own.maxX - own.minX) * Math.abs(parts.scaleX),
    height: (own.maxY - own.minY) * Math.abs(parts.scaleY),
  };
}

export function boxAround(shapes: readonly (readonly Point[])[]): SelectionBox {
  let minX = Number.POSITIVE_INFINITY;
  let minY = Number.POSITIVE_INFINITY;
  let maxX = Number.NEGATIVE_INFINITY;
  let maxY = Number.NEGATIVE_INFINITY;
  for (const points of shapes) {
    for (const { x, y } of points) {
      minX = Math.min(minX, x);
      minY = Math.min(minY, y);
      maxX = Math.max(maxX, x);
      maxY = Math.max(maxY, y);
    }
  }
  return { mat: translationAffine(minX, minY), width: maxX - minX, height: maxY - minY };
}

export const transformSnapshots = new Map<number, TransformSnapshot>();

const isNear = <Parts extends Affine | Bounds>(a: Parts, b: Parts): boolean =>
  (Object.keys(a) as (keyof Parts)[]).every((part) => Math.abs(Number(a[part]) - Number(b[part])) < 0.001);

/**
 * The frame around the layers whose places were noted, as they rest: `seen`, unless an entrance or exit moves one of
 * them, or what is in them.
 */
export function boxAtRest(world: EditorWorld, layers: readonly number[], seen: SelectionBox): SelectionBox {
  const places = layers.flatMap((eid) => {
    const snapshot = transformSnapshots.get(eid);
    if (!snapshot) return [];
    const matrix = multiplyAffine(snapshot.parentAtRest, snapshot.localTransform);
    return { eid, matrix, own: withReach(world, eid, ownBoxAtRest(world, eid)) };
  });
  const isSeenAtRest = ({ eid, matrix, own }: (typeof places)[number]) =>
    isNear(matrix, entityScreenTransform(world, eid)) && isNear(own, boxNow(world, eid));
  if (places.every(isSeenAtRest)) return seen;
  if (places.length === 1) return boxOfLayer(world, places[0].eid, places[0].matrix, places[0].own);
  return boxAround(
    places.map(({ matrix, own: { minX, minY, maxX, maxY } }) =>
      transformedRectQuad(multiplyAffine(matrix, translationAffine(minX, minY)), maxX - minX, maxY - minY),
    ),
  );
}

/** Notes where the selected layers are, and the members of selected groups with them. */
export function snapshotSelectionTransforms(world: EditorWorld): void {
  transformSnapshots.clear();
  for (const eid of selectedLayers(world)) snapshotTransform(world, eid);
}

function snapshotTransform(world: EditorWorld, eid: number): void {
  if (transformSnapshots.has(eid)) return;
  const { Computed, Scale, Group } = world.components;
  const scaled = hasComponent(world, eid, Scale);
  const parent = entityScreenTransform(world, parentOf(world, eid));
  const adjustment = adjustmentOf(world, eid);
  transformSnapshots.set(eid, {
    localTransform: matrixAtRest(world, eid),
    parentTransform: adjustment ? multiplyAffine(parent, adjustment) : parent,
    parentAtRest: multiplyAffine(canvasToScreen(world), surroundingsAtRest(world, eid)),
    width: Computed.width[eid] ?? 0,
    height: Computed.height[eid] ?? 0,
    scaleX: scaled ? (Scale.x[eid] ?? 1) : 1,
    scaleY: scaled ? (Scale.y[eid] ?? 1) : 1,
  });
  if (!hasComponent(world, eid, Group)) return;
  for (const child of layerChildren(world, eid)) snapshotTransform(world, child);
}

/** The live layers directly inside a layer, masks among them. */
export function layerChildren(world: EditorWorld, eid: number): readonly number[] {
  const { Geometry, Group, Deleted } = world.components;
  return queryEntities(world, [anyOf(Geometry, Group), noneOf(Deleted), ChildOf(eid)]);
}
