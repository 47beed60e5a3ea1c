import { recordAutoKeyframe } from "../animation/keyframes";
import type { Column, Component, ComponentStores, RecordStore } from "./components";
import { onComponent, touchEntity } from "./entities";
import { copyPlain } from "./snapshot";
import type { EditorWorld } from "./world";

type ComputedField = keyof ComponentStores["Computed"];

/** How a set hook writes one field. */
export interface FieldRule<T = unknown> {
  /** The value of a field that was never given. */
  or?: T | ((eid: number) => T);
  /** What is stored of a given value. Returning undefined refuses it: the old value stays. */
  accept?(given: unknown): T | undefined;
  /** Where the result is shown. */
  shows?: ComputedField | ComputedField[];
  /** The channel that gets a keyframe when the field is given and the channel is animated. */
  channel?: string;
}

export interface HookOptions {
  /** Runs after the fields are written and before the entity is marked as changed. */
  after?(eid: number): void;
  /** False for marks of a gesture, which are not stored. */
  stored?: boolean;
}

const nextValue = (rule: FieldRule, eid: number, given: unknown, current: unknown): unknown => {
  const accepted = given === undefined ? undefined : rule.accept ? rule.accept(given) : copyPlain(given);
  if (accepted !== undefined) return accepted;
  if (current !== undefined) return current;
  return typeof rule.or === "function" ? rule.or(eid) : copyPlain(rule.or);
};

function show(world: EditorWorld, rule: FieldRule, eid: number, value: unknown): void {
  if (!rule.shows) return;
  const computed = world.components.Computed as Record<string, Column<unknown>>;
  for (const field of [rule.shows].flat()) computed[field][eid] = value;
}

/** Registers the set hook of a component with one column. */
export function hookValue<T>(
  world: EditorWorld,
  column: Column<T>,
  rule: FieldRule<T>,
  { after, stored = true }: HookOptions = {},
): void {
  onComponent(world, "set", column, (eid, given: unknown) => {
    const value = nextValue(rule, eid, given, column[eid]) as T;
    column[eid] = value;
    show(world, rule, eid, value);
    after?.(eid);
    if (stored) touchEntity(world, eid);
    if (rule.channel && given !== undefined) recordAutoKeyframe(world, eid, rule.channel);
  });
}

type RulesOf<C> = { [K in keyof C]?: C[K] extends Column<infer T> ? FieldRule<T> : never };

/** Registers the set hook of a component with several columns. Fields without a rule are not written. */
export function hookFields<C extends object>(
  world: EditorWorld,
  component: C,
  rules: RulesOf<C>,
  { after, stored = true }: HookOptions = {},
): void {
  const columns = component as unknown as RecordStore;
  const entries = Object.entries(rules) as [string, FieldRule][];
  onComponent(
    world,
    "set",
    component as unknown as Component,
    (eid, data: Record<string, unknown> | undefined) => {
      for (const [name, rule] of entries) {
        const value = nextValue(rule, eid, data?.[name], columns[name][eid]);
        columns[name][eid] = value;
        show(world, rule, eid, value);
      }
      after?.(eid);
      if (stored) touchEntity(world, eid);
      for (const [name, rule] of entries) {
        if (rule.channel && data?.[name] !== undefined) recordAutoKeyframe(world, eid, rule.channel);
      }
    },
  );
}

/** Marks an entity as changed when it gets or loses the component. */
export function touchOnChange(world: EditorWorld, component: Component, after?: (eid: number) => void): void {
  const hook = (eid: number) => {
    after?.(eid);
    touchEntity(world, eid);
  };
  onComponent(world, "add", component, hook);
  onComponent(world, "remove", component, hook);
}
