import { type AssetRecord, markAssetsChanged } from "@document/sources";
import { type EditorWorld, onComponent, queryEntities } from "@document/world/core";
import { markScriptInUse, scriptsInUse } from "@picture/media/import";
import { onCleanup } from "solid-js";

const PAUSE_MS = 60_000;

/** Those that nothing uses; what is about to be used may just have come. */
const findOrphanScripts = (
  assets: Iterable<AssetRecord>,
  inUse: ReadonlySet<string>,
  now: number,
): readonly string[] =>
  Array.from(assets).flatMap(({ id, type, createdAt }) =>
    type === "SCRIPT" && !inUse.has(id) && now - Date.parse(createdAt) >= PAUSE_MS ? id : [],
  );

/** Removes the programs of templates that nothing in the open project needs, an undo included. */
export function sweepOrphanScripts(world: EditorWorld, now = Date.now()): void {
  const orphans = findOrphanScripts(world.assets.values(), scriptsInUse(world), now);
  if (orphans.length === 0) return;
  for (const id of orphans) {
    world.assets.delete(id);
    world.store.queue.scheduleMedia(world, "assets", id);
  }
  markAssetsChanged(world);
}

/**
 * Each change of a template leaves its former program behind. Belongs to the calling owner; the project's layers must be
 * there already.
 */
export function keepProgramsSwept(world: EditorWorld): void {
  const { MountScript } = world.components;
  const note = (eid: number) => markScriptInUse(world, MountScript.scriptAssetId[eid] ?? "");
  queryEntities(world, [MountScript]).forEach(note);
  onCleanup(onComponent(world, "set", MountScript, note));
  const timer = setInterval(() => sweepOrphanScripts(world), PAUSE_MS);
  onCleanup(() => clearInterval(timer));
}
