import { useEngine } from "@editor/engine-provider";
import { storageProblemOf } from "@engine/store";
import { toast } from "@ui/kit";
import { createEffect } from "solid-js";

const NOTICE = "velk-save-problem";

/** Says at once when changes aren't reaching the disk, and when they do again. */
export function SaveProblemNotice() {
  const engine = useEngine();
  const { world } = engine;
  let isShown = false;
  createEffect(() => {
    // What keeps a project from opening stands in its place.
    const problem = engine.initialized && storageProblemOf(world.projectId);
    if (problem) {
      isShown = true;
      toast.error("Not saved", {
        id: NOTICE,
        description: problem.message,
        duration: Number.POSITIVE_INFINITY,
      });
    } else if (isShown) {
      isShown = false;
      toast.success("Saved", { id: NOTICE, description: undefined, duration: 3000 });
    }
  });
  return null;
}
