import type { EditorWorld } from "@engine/world/core";
import { templates } from "@engine/world/templates";

const MOUNT_REFRESH_DELAY_MS = 300;

/** Shows templates anew whose settings or files came from others. */
export function createLiveMountRefresher(world: EditorWorld, isSyncing: () => boolean) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isStopped = false;
  function poke(): void {
    if (timer !== undefined || isStopped) return;
    timer = setTimeout(() => {
      timer = undefined;
      // A drag or a half-made change first.
      if (isSyncing() || world.history.isTransacting) poke();
      else {
        templates
          .realizeMounts(world)
          .catch((error) => console.warn("[velk/live-media] templates could not be shown", error));
      }
    }, MOUNT_REFRESH_DELAY_MS);
  }
  return {
    poke,
    stop() {
      isStopped = true;
      clearTimeout(timer);
    },
  };
}
