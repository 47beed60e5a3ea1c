import type { Component, ComponentData } from "./components";
import { componentName, fireComponentHooks, hasComponent, restoreData } from "./entities";
import type { HistoryCommand } from "./history";
import {
  clearSnapshot,
  copyPlain,
  type DivisibleChange,
  fieldsChangedSince,
  readDivisibleChange,
  readSnapshot,
  readWithFields,
  samePlain,
  withoutDivisibleChange,
  writeSnapshot,
} from "./snapshot";
import { addStoreComponent, removeStoreComponent } from "./store";
import type { EditorWorld } from "./world";

/** Leaves out numbers that are none, such as the quotient of two zeros: stored, they would spoil their layer for good. */
function dropBadNumbers(data: unknown): void {
  if (typeof data !== "object" || data === null || Object.getPrototypeOf(data) !== Object.prototype) return;
  const fields = data as Record<string, unknown>;
  for (const name in fields) {
    const value = fields[name];
    if (typeof value === "number" && !Number.isFinite(value)) delete fields[name];
  }
}

const withFields = (data: unknown, names: readonly string[]): unknown =>
  Object.fromEntries(Object.entries(data ?? {}).filter(([name]) => names.includes(name)));

/** Opening a project adds tens of thousands of components: none of them needs to know the way back. */
function addUnrecorded(world: EditorWorld, eid: number, component: Component, data: unknown): void {
  addStoreComponent(world.entities, eid, component);
  try {
    fireComponentHooks(world, "add", component, eid);
    fireComponentHooks(world, "set", component, eid, data);
  } catch (error) {
    // A hook refused: nothing of this change may stay.
    clearSnapshot(component, eid);
    removeStoreComponent(world.entities, eid, component);
    fireComponentHooks(world, "remove", component, eid);
    throw error;
  }
}

/** Counts the changes that no undo step holds: somebody else may have made them. */
let unrecordedWrites = 0;

/**
 * Gives an entity a component with data, as one undoable change. The component's set hooks take the data:
 * fields that it leaves out keep their value, or get their default when they have none. With "onwards" the caller
 * goes on setting the same fields without the history, and undo takes all of them back.
 */
export function setComponent<C extends Component>(
  world: EditorWorld,
  eid: number,
  component: C,
  data: ComponentData<C>,
  recorded: boolean | "onwards" = true,
): void {
  if (!world.hooks.set.has(component)) {
    console.error(
      `setComponent: no 'set' observer registered for component '${componentName(world, component)}' — data passed to setComponent will be dropped.`,
    );
  }
  if (!recorded || world.history.replaying) unrecordedWrites++;
  const had = hasComponent(world, eid, component);
  // The caller may go on using its record; a redo sets what was meant now.
  const given: unknown = copyPlain(data);
  dropBadNumbers(given);
  if (!had && world.history.replaying) {
    addUnrecorded(world, eid, component, given);
    return;
  }
  const change = new ComponentChange(world, eid, component, given, had, recorded);
  if (recorded) world.history.push(change);
  else world.history.untrack(() => change.execute());
}

/** A drag leaves thousands of them in the history: as functions with what they know they would take three times the memory. */
class ComponentChange implements HistoryCommand {
  private readonly before: unknown;
  private readonly writesSeen = unrecordedWrites;
  /** Only these are taken back: somebody else may have set the others meanwhile. */
  private changed: string[] | null = null;
  /** Of these, somebody else may have set other parts. */
  private divisible: DivisibleChange | null = null;

  constructor(
    private readonly world: EditorWorld,
    readonly eid: number,
    readonly component: Component,
    private given: unknown,
    private readonly had: boolean,
    private readonly recorded: boolean | "onwards",
  ) {
    this.before = readSnapshot(component, eid);
  }

  /** Read only where the command makes a step of its own, which few of a drag's do. */
  get label(): string {
    return `setting component ${componentName(this.world, this.component)} on entity ${this.eid}`;
  }

  execute(): void {
    const { world, eid, component, given, before, had, recorded } = this;
    try {
      addStoreComponent(world.entities, eid, component);
      if (!had) fireComponentHooks(world, "add", component, eid);
      // Made anew, it lacks what was set without the history, which the steps after this one have seen.
      if (!had && unrecordedWrites !== this.writesSeen) unrecordedWrites++;
      let now = given;
      // What a step left as it was may be somebody else's when it is redone. One that left all as it was ends a drag: its
      // values had been set without the history.
      if (this.changed?.length && !Array.isArray(component) && unrecordedWrites !== this.writesSeen)
        now = withFields(given, this.changed);
      if (this.divisible && unrecordedWrites !== this.writesSeen) {
        const { before, after } = this.divisible;
        now = withoutDivisibleChange(component, eid, now, { before: after, after: before });
      }
      fireComponentHooks(world, "set", component, eid, now);
      // A redo changes the same as before. What else is another by now, somebody else has set.
      if (!recorded || this.changed) return;
      if (had) {
        this.changed = fieldsChangedSince(component, eid, before);
        this.divisible ??= readDivisibleChange(world, component, eid, before, this.changed);
      }
      // Some fields that were left out begin with what the layer showed: a redo may find another value there.
      else this.given = readSnapshot(component, eid);
      if (recorded === "onwards") this.changed?.push(...Object.keys(given as object));
    } catch (error) {
      // A hook refused: the history will not know of this change, so nothing of it may stay.
      world.history.untrack(() => this.reverse());
      throw error;
    }
  }

  isWithoutEffect(): boolean {
    const { world, eid, component, before, had } = this;
    return had && hasComponent(world, eid, component) && samePlain(readSnapshot(component, eid), before);
  }

  reverse(): void {
    const { world, eid, component, before, changed, divisible } = this;
    if (this.had) {
      let data = before;
      if (unrecordedWrites !== this.writesSeen) {
        if (changed) data = readWithFields(component, eid, before, changed);
        if (divisible) data = withoutDivisibleChange(component, eid, data, divisible);
      }
      restoreData(world, eid, component, data);
      return;
    }
    writeSnapshot(component, eid, before);
    if (!hasComponent(world, eid, component)) return;
    removeStoreComponent(world.entities, eid, component);
    fireComponentHooks(world, "remove", component, eid);
  }
}
