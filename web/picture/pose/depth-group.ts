import type { EditorWorld } from "@document/world/core";
import { type FlatPicture, showPictures, type TargetContext } from "./batch";
import { isPreserve3dContainer } from "./entity-pose";
import { IDENTITY_PROJECTION, type PoseProjection, type Projection } from "./homography";
import { registerPreserve3dContainer } from "./posed-points";
import { backToFront, buildSplitTree, cutNear, type SpacePolygon } from "./split-tree";

/** Layers of one container that hide each other by where they stand in space, also where they cross. */

const MAX_CUTS = 512;

export interface GroupItem extends FlatPicture {
  /** From the picture to its points in space. */
  space: Projection;
  /** Null for a layer that lies flat. */
  eye: PoseProjection["eye3d"] | null;
}

interface DepthGroup {
  ctx: TargetContext;
  container: number;
  /** How many tilted layers were being drawn when it was opened. */
  level: number;
  items: GroupItem[];
  /** The number of its first picture: once it is drawn, they are free again. */
  first: number;
}

const groups: DepthGroup[] = [];
let itemCount = 0;

export const openDepthGroup = (): DepthGroup | undefined => groups.at(-1);

/**
 * The number of a new picture among all that wait in open groups. It counts from now on: what is drawn into it may have
 * such a group of its own.
 */
export const takeGroupItem = (): number => itemCount++;

export const addToDepthGroup = (item: GroupItem): void => void groups.at(-1)?.items.push(item);

export function beginDepthSortedGroup(world: EditorWorld, container: number, level: number): boolean {
  if (!world.ctx || !isPreserve3dContainer(world, container)) return false;
  registerPreserve3dContainer(world, container);
  groups.push({ ctx: world.ctx, container, level, items: [], first: itemCount });
  return true;
}

function polygonOf({ space: m, w, h }: GroupItem, item: number): SpacePolygon {
  const corner = (u: number, v: number) => ({
    X: m[0] * u + m[1] * v + m[2],
    Y: m[3] * u + m[4] * v + m[5],
    Z: m[6] * u + m[7] * v + m[8],
    u,
    v,
  });
  return { item, pts: [corner(0, 0), corner(w, 0), corner(w, h), corner(0, h)] };
}

export function endDepthSortedGroup(): void {
  const group = groups.pop();
  itemCount = group?.first ?? 0;
  if (!group?.items.length) return;
  const { ctx, items } = group;
  const eye = items.find((item) => item.eye)?.eye ?? IDENTITY_PROJECTION.eye3d;
  const polygons = items.flatMap((item, at) => cutNear(polygonOf(item, at), eye.z - 1) ?? []);
  const sorted = backToFront(buildSplitTree(polygons, { left: MAX_CUTS }), eye);
  const parts = sorted.map(({ item, pts }) => {
    const { m, alpha } = items[item];
    return { source: item, m, alpha, poly: pts };
  });
  showPictures(ctx, items, parts);
}
