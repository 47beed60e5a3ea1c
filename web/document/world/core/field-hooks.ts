import { isFiniteNumber } from "@contracts/values";
import { resetComputedFromAuthored } from "../animation/channels";
import { recordAutoKeyframe } from "../animation/keyframes";
import type { Column, Component, ComponentStores, RecordStore } from "./components";
import { onComponent, touchEntity } from "./entities";
import { copyPlain } from "./snapshot";
import type { EditorWorld } from "./world";

type ComputedField = keyof ComponentStores["Computed"];

export const finite = (value: unknown) => (isFiniteNumber(value) ? value : undefined);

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

/** Takes any value but a number that is none, which would spoil what is stored of the layer. */
const acceptAny = (given: unknown): unknown =>
  typeof given === "number" && !Number.isFinite(given) ? undefined : copyPlain(given);

const nextValue = (rule: FieldRule, eid: number, given: unknown, current: unknown): unknown => {
  const accepted = given === undefined ? undefined : (rule.accept ?? acceptAny)(given);
  if (accepted !== undefined) return accepted;
  if (current !== undefined) return current;
  return typeof rule.or === "function" ? rule.or(eid) : copyPlain(rule.or);
};

/** One field as its hook works on it: everything is looked up once, since hooks run with every drag. */
interface BoundField {
  readonly name: string;
  readonly rule: FieldRule;
  readonly column: Column<unknown>;
  readonly shownIn: readonly Column<unknown>[];
}

function bindField(world: EditorWorld, name: string, column: Column<unknown>, rule: FieldRule): BoundField {
  const computed = world.components.Computed as Record<string, Column<unknown>>;
  return { name, rule, column, shownIn: [rule.shows ?? []].flat().map((field) => computed[field]) };
}

/** Without its component an entity shows the default again, as after undoing the first change of a property. */
function showDefaultWithout(world: EditorWorld, component: Component, fields: readonly BoundField[]): void {
  if (!fields.some(({ shownIn }) => shownIn.length)) return;
  onComponent(world, "remove", component, (eid) => resetComputedFromAuthored(world, eid));
}

function writeField({ column, rule, shownIn }: BoundField, eid: number, given: unknown): void {
  const value = nextValue(rule, eid, given, column[eid]);
  column[eid] = value;
  for (const shown of shownIn) shown[eid] = value;
}

/** Registers the set hook of a component with one column. */
export function hookValue<T>(
  world: EditorWorld,
  column: Column<T>,
  rule: FieldRule<T>,
  { after, stored = true }: HookOptions = {},
): void {
  const field = bindField(world, "", column, rule as FieldRule);
  onComponent(world, "set", column, (eid, given: unknown) => {
    writeField(field, eid, given);
    after?.(eid);
    if (stored) touchEntity(world, eid);
    if (rule.channel && given !== undefined) recordAutoKeyframe(world, eid, rule.channel);
  });
  showDefaultWithout(world, column, [field]);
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
  const fields = Object.entries(rules).map(([name, rule]) =>
    bindField(world, name, columns[name], rule as FieldRule),
  );
  const set = (eid: number, data: Record<string, unknown> = {}) => {
    for (const field of fields) writeField(field, eid, data[field.name]);
    after?.(eid);
    if (stored) touchEntity(world, eid);
    for (const { name, rule } of fields) {
      if (rule.channel && data[name] !== undefined) recordAutoKeyframe(world, eid, rule.channel);
    }
  };
  onComponent(world, "set", component as unknown as Component, set);
  showDefaultWithout(world, component as unknown as Component, fields);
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
