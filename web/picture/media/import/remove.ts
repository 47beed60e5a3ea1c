import { deleteLayers } from "@document/commands";
import { markAssetsChanged } from "@document/sources";
import {
  ChildOf,
  deleteEntity,
  type EditorWorld,
  GeometryKind,
  hasComponent,
  isLayer,
  noneOf,
  queryEntities,
} from "@document/world/core";
import { refreshMediaBinding } from "../shown";

/** Has everything let go of files that the project has no more. */
function detachRemovedAssets(world: EditorWorld, ids: ReadonlySet<string>): void {
  const { AssetId } = world.components;
  for (const eid of queryEntities(world, [AssetId]))
    if (ids.has(AssetId[eid]!)) refreshMediaBinding(world, eid);
}

/** Takes media out of the project, with the layers that show nothing else, as one undo step. */
export async function removeMediaAssets(world: EditorWorld, ...assetIds: string[]): Promise<void> {
  let removed = assetIds.flatMap((id) => world.assets.get(id) ?? []);
  const ids = new Set(assetIds);
  const { queue } = world.store;
  const changed = () => {
    markAssetsChanged(world);
    for (const id of ids) queue.scheduleMedia(world, "assets", id);
  };

  const remove = () => {
    // Done once more, they may have other names.
    removed = assetIds.flatMap((id) => world.assets.get(id) ?? []);
    for (const id of ids) world.assets.delete(id);
    detachRemovedAssets(world, ids);
    changed();
  };
  const restore = () => {
    for (const record of removed) world.assets.set(record.id, record);
    changed();
  };

  if (removed.length === 0) {
    remove();
    removeMediaLayers(world, ids);
  } else {
    world.history.transaction("Remove media", () => {
      world.history.push({ label: "Remove media", execute: remove, reverse: restore });
      removeMediaLayers(world, ids);
    });
  }
  await queue.flush();
}

/**
 * Where media is used: layers that show nothing else, and fills of layers that stay. Frames, masks and text stay
 * in any case, and so do templates, which bring pictures of their own.
 */
export function findMediaUses(
  world: EditorWorld,
  assetIds: Iterable<string>,
): { nodes: number[]; fills: number[] } {
  const ids = new Set(assetIds);
  const uses = { nodes: [] as number[], fills: [] as number[] };
  if (ids.size === 0) return uses;
  const { AssetId, Caption, Deleted, Geometry, IsMask, MountPath, MountScript, Paint, Scene, Stroke } =
    world.components;
  const shows = (eid: number) => hasComponent(world, eid, AssetId) && ids.has(AssetId[eid]!);

  for (const layer of queryEntities(world, [Geometry, noneOf(Deleted, MountScript, MountPath)])) {
    const parts = queryEntities(world, [noneOf(Deleted), ChildOf(layer)]);
    const using = parts.filter((part) => hasComponent(world, part, Paint) && shows(part));
    if (using.length === 0 && !shows(layer)) continue;
    if (hasComponent(world, layer, Caption)) {
      // It has its words from the file alone.
      if (shows(layer)) uses.nodes.push(layer);
      else uses.fills.push(...using);
      continue;
    }
    const showsItself = (part: number) =>
      hasComponent(world, part, Paint) ||
      hasComponent(world, part, Stroke) ||
      (isLayer(world, part) && !hasComponent(world, part, IsMask));
    const hasMore =
      Geometry[layer] === GeometryKind.TEXT ||
      (hasComponent(world, layer, AssetId) && AssetId[layer] !== "" && !shows(layer)) ||
      parts.some((part) => !using.includes(part) && showsItself(part));
    if (hasMore || hasComponent(world, layer, Scene) || hasComponent(world, layer, IsMask))
      uses.fills.push(...using);
    else uses.nodes.push(layer);
  }
  return uses;
}

/** Deletes the fills that show the media, and the layers that are nothing without them. */
function removeMediaLayers(world: EditorWorld, assetIds: Iterable<string>): void {
  const { nodes, fills } = findMediaUses(world, assetIds);
  if (nodes.length + fills.length === 0) return;
  world.history.transaction("Remove media", () => {
    deleteLayers(world, nodes);
    for (const eid of fills) deleteEntity(world, eid);
  });
}
