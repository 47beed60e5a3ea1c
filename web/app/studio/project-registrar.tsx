import { useEngine } from "@editor/engine-provider";
import { toast } from "@ui/kit";
import { createEffect, onCleanup } from "solid-js";
import { ensureProjectRegistered, projectHasContent } from "./project-content";

/** A new project enters the list as soon as there is something in it. */
export function NewProjectRegistrar() {
  const engine = useEngine();
  const { world } = engine;
  let isRegistered = false;
  let isBusy = false;

  async function registerOnceFilled() {
    if (isRegistered || isBusy || !engine.initialized || world.history.isTransacting) return;
    if (!projectHasContent(world)) return;
    isBusy = true;
    try {
      await ensureProjectRegistered(world.projectId);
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
