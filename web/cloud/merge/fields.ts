import { isRecord } from "@contracts/values";
import { type EntityRecord, isSameJson } from "@engine/store";
import {
  type Component,
  createEditorWorld,
  createEntity,
  createInertStore,
  setComponent,
} from "@engine/world/core";
import { STORED_COMPONENTS, serializeEntityRow, whileApplyingRows } from "@engine/world/rows";

export type Fields = EntityRecord["properties"];

const fieldOf = (fields: unknown, name: string) =>
  isRecord(fields) && Object.hasOwn(fields, name) ? fields[name] : undefined;

/** Settles what both sides changed in different ways. A value holds against its removal. */
type Settle = (name: string, before: unknown, here: unknown, there: unknown) => unknown;
const takePreferred: Settle = (_name, _before, here, there) => here ?? there;

/** Merges two records field by field. `joined` are fields that mean nothing without each other. */
export function mergeFields(
  base: unknown,
  preferred: Fields,
  other: Fields,
  settle: Settle = takePreferred,
  joined: readonly string[] = [],
): Fields {
  const isUntouched = (name: string) => isSameJson(fieldOf(base, name), fieldOf(preferred, name));
  const merged: [string, unknown][] = [];
  for (const name of new Set([...Object.keys(preferred), ...Object.keys(other)])) {
    const [before, here, there] = [fieldOf(base, name), fieldOf(preferred, name), fieldOf(other, name)];
    let value: unknown;
    if (joined.includes(name)) value = joined.every(isUntouched) ? there : here;
    else if (isSameJson(before, here)) value = there;
    else if (isSameJson(before, there) || isSameJson(here, there)) value = here;
    else value = settle(name, before, here, there);
    if (value !== undefined) merged.push([name, value]);
  }
  return Object.fromEntries(merged);
}

/** One value each, though it has parts: half of one outline and half of another are none. */
const WHOLE = new Set<string>([
  ...STORED_COMPONENTS.flatMap(({ name, holds }) => (typeof holds === "string" ? name : [])),
  "Effect",
  "TextPath",
  "TypeReel",
]);

const JOINED: Readonly<Record<string, readonly string[]>> = {
  Keyframe: ["easing", "path"],
  TextStyle: ["leading", "lineHeightUnit"],
};

/** Records of settings by name, inside a component. */
const SETTINGS = new Set(["uniforms", "channels"]);
const settleField: Settle = (name, before, here, there) =>
  SETTINGS.has(name) && isRecord(here) && isRecord(there)
    ? mergeFields(before, here, there)
    : (here ?? there);

const defaults = new Map<string, unknown>();

/** What a component holds when somebody first sets one of its fields: nobody chose the others. */
export function defaultsOf(name: string): unknown {
  if (!defaults.has(name)) {
    const world = createEditorWorld("defaults", null as unknown as AudioContext, createInertStore());
    const eid = whileApplyingRows(world, () => createEntity(world));
    const component = (world.components as Record<string, Component>)[name];
    if (component && world.hooks.set.has(component)) setComponent(world, eid, component, {} as never);
    defaults.set(name, serializeEntityRow(world, eid)[name]);
  }
  return defaults.get(name);
}

function mergeTargets(before: unknown, here: unknown, there: unknown) {
  const [known, ours, theirs] = [before, here, there].map(
    (targets) => (fieldOf(targets, "eids") ?? []) as readonly string[],
  ) as [readonly string[], readonly string[], readonly string[]];
  const kept = ours.filter((id) => theirs.includes(id) || !known.includes(id));
  return { eids: [...kept, ...theirs.filter((id) => !ours.includes(id) && !known.includes(id))] };
}

/** Settles a component that both sides changed. */
export const settleComponent: Settle = (name, before, here, there) => {
  if (!isRecord(here) || !isRecord(there) || WHOLE.has(name)) return here ?? there;
  if (name === "AdjustTargets") return mergeTargets(before, here, there);
  // The settings of one program mean nothing to another.
  if (name === "Shader" && here.code !== there.code) return here;
  const merged = mergeFields(before ?? defaultsOf(name), here, there, settleField, JOINED[name]);
  // One side may have cut off the beginning and the other all that was left.
  const isTrimmedAway = name === "Trim" && !((merged.start as number) < (merged.end as number));
  return isTrimmedAway ? here : merged;
};
