import type { Component, ComponentData, RecordStore } from "./components";
import { onWorldCreated } from "./document-slots";
import { entityExists, hasComponent } from "./entities";
import { perWorld } from "./per-world";
import { setComponent } from "./set-component";
import { samePlain } from "./snapshot";
import type { EditorWorld } from "./world";

/**
 * Values of the document that follow from others, such as keyframes that keep their distance from the end of a clip.
 * What follows from a step belongs to it: undo and redo bring back both, and nothing is worked out anew from what
 * they move.
 */
export interface StepUpkeep {
  /** Brings the values into agreement, through `setFollowing`. Called before each step ends. */
  follow(world: EditorWorld): void;
  /** Takes the values as they are for agreed: undo, redo or a cancelled gesture brought them back. */
  accept(world: EditorWorld): void;
}

const upkeeps: StepUpkeep[] = [];
export const registerUpkeep = (upkeep: StepUpkeep): void => void upkeeps.push(upkeep);

/** What the values were before the open step, by component and entity. */
const earlierValues = perWorld(() => new Map<Component, Map<number, unknown>>());

const readFields = (component: Component, eid: number, like: unknown): unknown =>
  Array.isArray(component)
    ? component[eid]
    : Object.fromEntries(
        Object.keys(like as object).map((name) => [name, (component as RecordStore)[name][eid]]),
      );

/** Sets what follows from an edit: as part of the open step, however often it is set, else unrecorded. */
export function setFollowing<C extends Component>(
  world: EditorWorld,
  eid: number,
  component: C,
  data: ComponentData<C>,
): void {
  const earlier = earlierValues(world);
  if (world.history.isTransacting) {
    const ofComponent = earlier.get(component) ?? new Map<number, unknown>();
    earlier.set(component, ofComponent);
    const known = ofComponent.get(eid);
    const before = readFields(component, eid, data);
    ofComponent.set(
      eid,
      Array.isArray(component) ? (known ?? before) : { ...(before as object), ...(known as object) },
    );
  }
  setComponent(world, eid, component, data, false);
}

/** Sets the values to what they were, and answers what they had become. */
function takeBack(world: EditorWorld): [eid: number, component: Component, value: unknown][] {
  const earlier = earlierValues(world);
  const became: [number, Component, unknown][] = [];
  for (const [component, values] of earlier) {
    for (const [eid, before] of values) {
      if (!entityExists(world, eid) || !hasComponent(world, eid, component)) continue;
      const now = readFields(component, eid, before);
      if (samePlain(now, before)) continue;
      setComponent(world, eid, component, before as never, false);
      became.push([eid, component, now]);
    }
  }
  earlier.clear();
  return became;
}

onWorldCreated((world) => {
  const accept = () => {
    for (const upkeep of upkeeps) upkeep.accept(world);
  };
  world.history.velkOnStepEnd(() => {
    for (const upkeep of upkeeps) upkeep.follow(world);
    for (const [eid, component, now] of takeBack(world)) setComponent(world, eid, component, now as never);
  });
  world.history.velkOnRollback(() => void takeBack(world), accept);
  world.history.velkOnReplayed(accept);
});
