import { useEngine } from "@editor/engine-provider";
import { getProjectEntry, hasUserContent, touchProject } from "@engine/store";
import { noneOf, queryEntities } from "@engine/world/core";
import { toast } from "@ui/kit";
import { createEffect, onCleanup } from "solid-js";

/** A new project enters the list as soon as there is something in it. */
export function NewProjectRegistrar() {
  const engine = useEngine();
  const { world } = engine;
  const { Computed, Deleted } = world.components;
  let isRegistered = false;
  let isBusy = false;

  async function registerOnceFilled() {
    if (isRegistered || isBusy || !engine.initialized || world.history.isTransacting) return;
    const content = {
      entities: queryEntities(world, [Computed, noneOf(Deleted)]).length,
      undo: world.history.undoCount,
      redo: world.history.redoCount,
      assets: [...world.assets.values()],
      folders: [...world.folders.values()],
    };
    if (!hasUserContent(content)) return;
    isBusy = true;
    try {
      if (!(await getProjectEntry(world.projectId))) await touchProject(world.projectId, true);
      isRegistered = true;
    } catch (error) {
      console.error("[velk/projects] could not save the new project", error);
      toast.error("Couldn’t save this project", { description: "Keep it open and try again." });
    } finally {
      isBusy = false;
    }
  }

  createEffect(() => {
    // Each step of the history may have been the first.
    void [engine.initialized, world.history.undoCount, world.history.redoCount];
    void registerOnceFilled();
  });
  onCleanup(() => void registerOnceFilled());
  return null;
}
