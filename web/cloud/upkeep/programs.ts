import { scriptsInUse } from "@engine/media/import";
import { markAssetsChanged } from "@engine/media/source";
import { type EditorWorld, onComponent, queryEntities } from "@engine/world/core";
import { onCleanup } from "solid-js";

const PAUSE_MS = 60_000;

/** Removes the programs of templates that nothing in the open project needs, an undo included. */
export function sweepOrphanScripts(world: EditorWorld, now = Date.now()): void {
  const inUse = scriptsInUse(world);
  const orphans = [...world.assets.values()].filter(
    ({ id, type, createdAt }) =>
      type === "SCRIPT" && !inUse.has(id) && now - Date.parse(createdAt) >= PAUSE_MS,
  );
  if (orphans.length === 0) return;
  for (const { id } of orphans) {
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
  const note = (eid: number) => void scriptsInUse(world).add(MountScript.scriptAssetId[eid] ?? "");
  queryEntities(world, [MountScript]).forEach(note);
  onCleanup(onComponent(world, "set", MountScript, note));
  const timer = setInterval(() => sweepOrphanScripts(world), PAUSE_MS);
  onCleanup(() => clearInterval(timer));
}
