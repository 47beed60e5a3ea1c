import type { LiveEditOp } from "@contracts/live-room";
import { groundHere, type ProjectStore, travellingGround } from "@document/store";
import { type EditorWorld, saveWorldState } from "@document/world/core";
import type { WorldBridge } from "./world-bridge";

export type CanvasColour = ReturnType<typeof createCanvasColour>;

/** Keeps the colour of the canvas the same for everybody in the room. */
export function createCanvasColour(
  world: EditorWorld,
  bridge: Pick<WorldBridge, "isQuiet" | "quietly">,
  onChanged: () => void,
) {
  let known = travellingGround(world.background);
  let isChanged = false;
  const stop = (world.store as ProjectStore).worldState.onScheduled(() => {
    if (bridge.isQuiet || travellingGround(world.background) === known) return;
    isChanged = true;
    onChanged();
  });
  return {
    stop,
    /** As others have it, or will as soon as the change has arrived. */
    get value(): number {
      return known;
    },
    /** Whether the person chose one that has no place in the room yet. `ops` are on their way there. */
    isOnItsWay: (ops: readonly LiveEditOp[]): boolean => isChanged || ops.some(({ k }) => k === "bg"),
    /** The person chose it without the others. */
    noteChange: (): void => void (isChanged = true),
    takeChange(): LiveEditOp[] {
      if (!isChanged) return [];
      isChanged = false;
      known = travellingGround(world.background);
      return [{ k: "bg", v: known }];
    },
    /** Somebody else chose it. */
    show(colour: number): void {
      known = travellingGround(colour);
      const here = groundHere(known);
      if (world.background === here) return;
      bridge.quietly(() => {
        world.background = here;
        saveWorldState(world);
      });
    },
  };
}
