import { isRecord } from "@contracts/values";
import {
  type Component,
  createEditorWorld,
  createEntity,
  createInertStore,
  type EditorWorld,
  setComponent,
} from "@document/world/core";
import {
  STORED_COMPONENTS,
  type StoredComponent,
  serializeEntityRow,
  whileApplyingRows,
} from "@document/world/rows";
import { joinTexts, uniteTexts } from "@ground/basics";
import { isSameJson } from "../journal/canonical";

export type Fields = Readonly<Record<string, unknown>>;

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

const stored = new Map<string, StoredComponent>(STORED_COMPONENTS.map((one) => [one.name, one]));

type Entry = Fields & { id: string };
const isEntryList = (value: unknown): value is readonly Entry[] =>
  Array.isArray(value) && value.every((entry) => isRecord(entry) && typeof entry.id === "string");

/** Guides and the like are made, changed and deleted one by one. One that somebody changed holds against its removal. */
function mergeEntries(before: readonly Entry[], here: readonly Entry[], there: readonly Entry[]): Entry[] {
  const idOf = ({ id }: Entry) => id;
  return [...new Set([...here, ...there].map(idOf))].flatMap((id) => {
    const [was, ours, theirs] = [before, here, there].map((list) => list.find((entry) => entry.id === id));
    if (ours && theirs) return mergeFields(was, ours, theirs) as Entry;
    const left = (ours ?? theirs)!;
    return isSameJson(was, left) ? [] : left;
  });
}

/** Settings stand by their names in a record inside a component, by their ids in a list, and colors by their places. */
const settleField: Settle = (name, before, here, there) => {
  if (isRecord(here) && isRecord(there)) return mergeFields(before, here, there);
  if (isEntryList(here) && isEntryList(there))
    return mergeEntries(isEntryList(before) ? before : [], here, there);
  if (name === "colors" && Array.isArray(here) && Array.isArray(there) && here.length === there.length)
    return Object.values(mergeFields({ ...(before as unknown[]) }, { ...here }, { ...there }));
  return here ?? there;
};

/** Settings that people change one by one may be lists of settings, one for each picture or keyframe track. */
export const mergeSettings = (base: unknown, preferred: Fields, other: Fields): Fields =>
  mergeFields(base, preferred, other, (_name, before, here, there) => {
    if (isRecord(here) && isRecord(there)) return mergeSettings(before, here, there);
    const isList = Array.isArray(before) && Array.isArray(here) && Array.isArray(there);
    if (!isList || before.length !== here.length || here.length !== there.length) return here ?? there;
    return Object.values(mergeSettings({ ...before }, { ...here }, { ...there }));
  });

const defaults = new Map<string, unknown>();
let empty: EditorWorld | undefined;

/** What a component holds when somebody first sets one of its fields: nobody chose the others. */
export function defaultsOf(name: string): unknown {
  if (!stored.has(name)) return undefined;
  if (!defaults.has(name)) {
    empty ??= createEditorWorld("defaults", null as unknown as AudioContext, createInertStore());
    const world = empty;
    const eid = whileApplyingRows(world, () => createEntity(world));
    const component = world.components[name as StoredComponent["name"]] as Component;
    if (world.hooks.set.has(component)) setComponent(world, eid, component, {} as never);
    defaults.set(name, serializeEntityRow(world, eid)[name]);
  }
  return defaults.get(name);
}

function mergeTargets(before: unknown, here: unknown, there: unknown) {
  const [known, ours, theirs] = [before, here, there].map(
    (targets) => (fieldOf(targets, "ids") ?? []) as readonly string[],
  ) as [readonly string[], readonly string[], readonly string[]];
  const kept = ours.filter((id) => theirs.includes(id) || !known.includes(id));
  return { ids: [...kept, ...theirs.filter((id) => !ours.includes(id) && !known.includes(id))] };
}

/** Settles a component that both sides changed. */
export const settleComponent: Settle = (name, before, here, there) => {
  const { holds, whole, joined, settingsOf, apart, letters } = stored.get(name) ?? {};
  if (letters && typeof here === "string" && typeof there === "string") {
    return typeof before === "string" ? joinTexts(before, there, here).text : uniteTexts(there, here);
  }
  if (!isRecord(here) || !isRecord(there) || whole || typeof holds === "string") return here ?? there;
  if (name === "AdjustTargets") return mergeTargets(before, here, there);
  if (settingsOf && here[settingsOf] !== there[settingsOf]) {
    return before !== undefined && fieldOf(before, settingsOf) === here[settingsOf] ? there : here;
  }
  const was = before ?? defaultsOf(name);
  const merged = apart ? mergeSettings(was, here, there) : mergeFields(was, here, there, settleField, joined);
  // One side may have cut off the beginning and the other all that was left.
  const isTrimmedAway = name === "Trim" && !((merged.start as number) < (merged.end as number));
  return isTrimmedAway ? here : merged;
};

// While people work at once, each change comes with the parts that it replaced.

/** Whether a component has parts that two people may change in the same moment. */
function isDivisible(name: string): boolean {
  const { holds, whole, within, gesture, letters } = stored.get(name) ?? {};
  // What one drags has one place, and not half of one person's and half of another's.
  return letters === true || !(whole || within || gesture || typeof holds === "string");
}

function partsBefore(before: Fields, after: Fields): Fields {
  const parts: [string, unknown][] = [];
  for (const name of new Set([...Object.keys(before), ...Object.keys(after)])) {
    const [was, now] = [before[name], after[name]];
    if (isSameJson(was, now)) continue;
    parts.push([name, isRecord(was) && isRecord(now) ? partsBefore(was, now) : (was ?? null)]);
  }
  return Object.fromEntries(parts);
}

function withParts(after: Fields, parts: Fields): Fields {
  const before: Record<string, unknown> = { ...after };
  for (const [name, was] of Object.entries(parts)) {
    const now = after[name];
    if (was === null) delete before[name];
    else before[name] = isRecord(was) && isRecord(now) ? withParts(now, was) : was;
  }
  return before;
}

/** The parts of a component that a change replaced, null for added ones; undefined for a component that has no parts. */
export function findReplaced(name: string, before: unknown, after: unknown): unknown {
  if (!isDivisible(name)) return undefined;
  if (typeof before === "string" && typeof after === "string") return before;
  return isRecord(before) && isRecord(after) ? partsBefore(before, after) : undefined;
}

/** What a change makes of a component that is `now` another one than when the change was made. */
export function joinChange(name: string, replaced: unknown, after: unknown, now: unknown): unknown {
  const before = isRecord(replaced) && isRecord(after) ? withParts(after, replaced) : replaced;
  if (now === undefined || isSameJson(now, before) || isSameJson(now, after)) return after;
  if (isSameJson(before, after)) return now;
  if (stored.get(name)?.shifts && [before, after, now].every(isRecord)) {
    const [was, meant, here] = [before, after, now] as [Fields, Fields, Fields];
    const shift = (field: string, value: unknown) => {
      const [from, to] = [was[field], meant[field]];
      return typeof value === "number" && typeof from === "number" && typeof to === "number"
        ? value + to - from
        : settleField(field, from, to, value);
    };
    return Object.fromEntries(Object.entries(here).map(([field, value]) => [field, shift(field, value)]));
  }
  return settleComponent(name, before, after, now);
}
