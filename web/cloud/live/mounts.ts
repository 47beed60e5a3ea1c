import { type EditorWorld, noneOf, queryEntities } from "@document/world/core";
import { templates } from "@document/world/templates";

const MOUNT_REFRESH_DELAY_MS = 300;
/** From people with an earlier version a layer may come before the program that tells its settings, but not so long. */
const PROGRAM_COMES_MS = 10_000;

/** Shows templates anew whose settings or files came from others. */
export function createLiveMountRefresher(world: EditorWorld, isSyncing: () => boolean) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isStopped = false;
  let waitsSince: number | null = null;

  function lacksProgram(): boolean {
    const { Deleted, MountScript, Template } = world.components;
    return queryEntities(world, [MountScript, noneOf(Deleted)]).some((eid) => {
      const program = MountScript.scriptAssetId[eid];
      return program && program !== Template.program[eid] && !world.assets.has(program);
    });
  }

  function poke(): void {
    if (timer !== undefined || isStopped) return;
    timer = setTimeout(() => {
      timer = undefined;
      const isWaiting = lacksProgram();
      waitsSince = isWaiting ? (waitsSince ?? Date.now()) : null;
      const mayCome = waitsSince !== null && Date.now() - waitsSince < PROGRAM_COMES_MS;
      // A drag or a half-made change first.
      if (mayCome || isSyncing() || world.history.isTransacting) poke();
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
