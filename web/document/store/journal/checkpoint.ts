import type { LiveEditOp } from "@contracts/live-room";
import { storedNames } from "@document/world/rows";
import { defaultsOf, findReplaced, joinChange } from "../shared/components";
import { applyPropertyPatch, diffProperties, isSameJson, type Properties } from "./canonical";
import { settleEnds, withEnd } from "./cuts";
import { isLayerRow, kindOf } from "./kinds";
import { joinText, type NamedText, nameText, readText, readTextChange, rewriteText } from "./letters";
import { type FindEntity, findHome, isNear, placeIn, placeOf, type Way, wayOf, withPlace } from "./places";
import { putBack } from "./put-back";
import type { SharedEntity } from "./shared-entity";
import { findSpared, isWork, nameWork } from "./spared";

/** The component in which several people may write at once. */
export const TEXT: string = storedNames(({ letters }) => letters === true)[0]!;

/** These count from what a layer lies in, and mean something else in another group or scene. */
export const WITHIN_PARENT: readonly string[] = storedNames(({ within }) => within === "parent");

/** What makes of one state of an entity the next one; null when nothing differs. Null stands for no entity. */
export function diffEntityRecord(
  id: string,
  before: SharedEntity | null,
  after: SharedEntity | null,
): LiveEditOp | null {
  if (!after) return before && { k: "del", e: id, h: nameWork(before) };
  if (!before) return { k: "put", e: id, p: after.parentId, n: 1, s: after.properties };
  const patch = diffProperties(before.properties, after.properties);
  const isMoved = before.parentId !== after.parentId;
  if (!patch && !isMoved) return null;
  const replaced = Object.entries(patch?.set ?? {}).flatMap(([name, value]) => {
    // Somebody else may set something else of it for the first time, too.
    const parts = findReplaced(name, before.properties[name] ?? defaultsOf(name), value);
    return parts === undefined ? [] : [[name, parts] as const];
  });
  return {
    k: "put",
    e: id,
    ...(isMoved && { p: after.parentId }),
    ...(patch?.set && { s: patch.set }),
    ...(patch?.unset && { u: [...patch.unset] }),
    ...(replaced.length > 0 && { b: Object.fromEntries(replaced) }),
  };
}

/** The components that an operation sets, joined with what others have made of them since the person saw them. */
function joinWithOthers(set: Properties, replaced: Properties | undefined, now: Properties): Properties {
  if (!replaced) return set;
  const join = ([name, value]: [string, unknown]) =>
    [name, name in replaced ? joinChange(name, replaced[name], value, now[name]) : value] as const;
  return Object.fromEntries(Object.entries(set).map(join));
}

/** The text of an entity with the names of its letters, which are known where somebody has written in it. */
function nameTextOf(entity: SharedEntity | undefined, known: NamedText | undefined): NamedText | undefined {
  const text = entity?.properties[TEXT];
  if (typeof text !== "string") return undefined;
  return known?.text === text ? known : nameText(text);
}
export const textIn = ({ records, texts }: JournalCheckpoint, id: string): NamedText | undefined =>
  nameTextOf(records.get(id), texts.get(id));

/** What an operation makes of a text: `joined` unless its letters have the same names as those that stand here. */
function writeText(
  here: NamedText | undefined,
  { s, b, l }: Extract<LiveEditOp, { k: "put" }>,
  joined: string,
  edit: string,
): NamedText {
  const text = s![TEXT] as string;
  if (!here) return readText(text, l);
  const change = l === undefined ? null : readTextChange(l, text, String(b?.[TEXT] ?? "").length);
  if (change?.root === here.root) return joinText(here, change, "there");
  if (joined === here.text) return here;
  // Others know some of its names.
  return change && joined === text ? readText(text, l) : rewriteText(here, joined, edit);
}

/** All entities of a project at one moment, as everybody who took in the same edits in the same order has them. */
export interface JournalCheckpoint {
  readonly records: Map<string, SharedEntity>;
  /** What was deleted, as it was last: what others put into it meanwhile goes where it stood. */
  readonly tombstones: Map<string, SharedEntity>;
  readonly children: Map<string | null, Set<string>>;
  /** All that was deleted together with an entity. */
  readonly goneWith: Map<string, ReadonlyMap<string, SharedEntity>>;
  /** Layers that outlived what they lay in. */
  readonly freed: Map<string, Freed>;
  /** The texts in which somebody has written, as they were then. */
  readonly texts: Map<string, NamedText>;
}

/** How a layer stood in what it lay in, and how it was put outside. */
interface Freed {
  inside: SharedEntity;
  outside: SharedEntity;
}

export function createJournalCheckpoint(
  entities: Iterable<readonly [id: string, entity: SharedEntity]> = [],
): JournalCheckpoint {
  const checkpoint: JournalCheckpoint = {
    ...{ records: new Map(), tombstones: new Map(), children: new Map() },
    ...{ goneWith: new Map(), freed: new Map(), texts: new Map() },
  };
  for (const [id, entity] of entities) setRecord(checkpoint, id, entity);
  return checkpoint;
}

export function setRecord(
  { records, children }: JournalCheckpoint,
  id: string,
  entity: SharedEntity | undefined,
): void {
  const before = records.get(id);
  if (before && before.parentId !== entity?.parentId) children.get(before.parentId)?.delete(id);
  if (!entity) return void records.delete(id);
  records.set(id, entity);
  const siblings = children.get(entity.parentId);
  if (siblings) siblings.add(id);
  else children.set(entity.parentId, new Set([id]));
}

/** Makes a checkpoint another one at once. Answers the entities that differed, as they were. */
export function replaceRecords(
  checkpoint: JournalCheckpoint,
  next: Pick<JournalCheckpoint, "records" | "texts">,
): Map<string, SharedEntity | undefined> {
  const { records, texts } = checkpoint;
  const before = new Map<string, SharedEntity | undefined>();
  for (const id of new Set([...records.keys(), ...next.records.keys()]))
    if (!isSameJson(records.get(id), next.records.get(id))) before.set(id, records.get(id));
  const gone = [...before].flatMap(([id, was]) => (was && !next.records.has(id) ? [[id, was] as const] : []));
  for (const id of before.keys()) setRecord(checkpoint, id, next.records.get(id));
  noteDeletion(checkpoint, new Map(gone));
  texts.clear();
  for (const [id, text] of next.texts) texts.set(id, text);
  return before;
}

/** Remembers what was deleted together, as it was then. */
function noteDeletion(
  { tombstones, goneWith }: JournalCheckpoint,
  deletion: ReadonlyMap<string, SharedEntity>,
): void {
  for (const [id, entity] of deletion) {
    tombstones.set(id, entity);
    goneWith.set(id, deletion);
  }
}

/** What operations changed. */
export interface AppliedOperations {
  touched: ReadonlySet<string>;
  /** What stood there before; undefined for no entity. */
  before: ReadonlyMap<string, SharedEntity | undefined>;
  /** The texts in which they wrote, as these were. */
  textsBefore: ReadonlyMap<string, NamedText | undefined>;
  /** Layers that lost what they lay in. */
  freed: ReadonlySet<string>;
  /** Work on what somebody has deleted. */
  missed: readonly LiveEditOp[];
  undo(): void;
}

const sum = (a: unknown, b: unknown) => Math.round((((a as number) ?? 0) + ((b as number) ?? 0)) * 1e6) / 1e6;

/**
 * A layer out of a group that is gone, nearly where it stood in it. Whoever freed it tells the others a moment later how it
 * looks there.
 */
function freeFrom(has: Properties, group: Properties): Properties {
  const [own, around] = [has.Position, group.Position] as ({ x?: number; y?: number } | undefined)[];
  return {
    ...has,
    ...(around && { Position: { ...own, x: sum(own?.x, around.x), y: sum(own?.y, around.y) } }),
    ...(group.Delay ? { Delay: sum(has.Delay, group.Delay) } : {}),
  };
}

/**
 * Takes operations into a checkpoint. Whatever they were made of: what no longer fits is settled by rules that depend on
 * the checkpoint alone, so that everybody comes to the same. `edit` is the id under which all know them.
 */
export function applyEntityOperations(
  checkpoint: JournalCheckpoint,
  operations: readonly LiveEditOp[],
  edit = "000000-0",
): AppliedOperations {
  const { records, tombstones, children, goneWith, freed, texts } = checkpoint;
  const freedNow = new Set<string>();
  const freedBefore = new Map<string, Freed | undefined>();
  const setFreed = (id: string, value: Freed | undefined) => {
    if (!freedBefore.has(id)) freedBefore.set(id, freed.get(id));
    if (value) freed.set(id, value);
    else freed.delete(id);
  };
  const before = new Map<string, SharedEntity | undefined>();
  const tombstonesBefore = new Map<string, SharedEntity | undefined>();
  const textsBefore = new Map<string, NamedText | undefined>();
  const setText = (id: string, text: NamedText | undefined) => {
    if (!textsBefore.has(id)) textsBefore.set(id, texts.get(id));
    // The newest stands last.
    texts.delete(id);
    if (text) texts.set(id, text);
  };
  const set = (id: string, entity: SharedEntity | undefined) => {
    const was = records.get(id);
    if (!before.has(id)) before.set(id, was);
    if (!tombstonesBefore.has(id)) tombstonesBefore.set(id, tombstones.get(id));
    if (entity) tombstones.delete(id);
    else if (was) tombstones.set(id, was);
    setRecord(checkpoint, id, entity);
  };
  const isInside = (id: string, of: string) => {
    let at: string | null = id;
    while (at !== null && at !== of) at = records.get(at)?.parentId ?? null;
    return at === of;
  };
  /** Lets a layer stand where what it lay in stood. Null for parts of a layer, which go with it. */
  const free = (id: string, inside: SharedEntity): SharedEntity | null => {
    let { parentId, properties } = inside;
    if (!isLayerRow(properties)) return null;
    while (parentId !== null && !records.has(parentId)) {
      const group = tombstones.get(parentId);
      if (group) properties = freeFrom(properties, group.properties);
      parentId = group?.parentId ?? null;
    }
    const outside = { parentId, properties };
    setFreed(id, { inside, outside });
    freedNow.add(id);
    return outside;
  };

  /** A new layer of which all is gone that it was to lie in. Parts aren't made without what they belong to. */
  const leaveOutside = (id: string, inside: SharedEntity, way: Way = []): SharedEntity | null => {
    if (!isLayerRow(inside.properties)) return null;
    const place = way.at(-1)?.[1] ?? placeOf(inside);
    const outside = { parentId: null, properties: withPlace(inside.properties, place) };
    setFreed(id, { inside, outside });
    freedNow.add(id);
    return outside;
  };

  const find = (id: string) => records.get(id);
  const ends = settleEnds(checkpoint, operations);
  const spared = findSpared(checkpoint, operations);
  const missed: LiveEditOp[] = [];
  const goneTwice = new Set<string>();
  const placed: string[] = [];
  const gone: string[] = [];
  /** What others than those who knew of it have taken something out of. */
  const left = new Set<string | null>();
  for (const operation of operations) {
    if (operation.k === "del") {
      const known = records.get(operation.e);
      if (!known) {
        goneTwice.add(operation.e);
        continue;
      }
      if (spared.has(operation.e)) {
        // Whoever deleted it has to see it again.
        if (!before.has(operation.e)) before.set(operation.e, known);
        continue;
      }
      if (isLayerRow(known.properties)) left.add(known.parentId);
      set(operation.e, undefined);
      gone.push(operation.e);
    } else if (operation.k === "put") {
      const { e: id, n: isWhole, p: parentId, s = {}, u = [], b: replaced } = operation;
      const known = records.get(id);
      // Somebody deleted it meanwhile, or brought it back.
      if (!known && !isWhole && !operation.c && isWork(operation)) missed.push(operation);
      if ((!known && !isWhole) || (known && isWhole && operation.c)) continue;
      const sameMoment = known ? undefined : findKeyframeAt(checkpoint, parentId ?? null, s);
      if (sameMoment !== undefined) {
        if (operation.c) continue;
        // Two have set a value at one moment of the film: the later one holds.
        set(sameMoment, undefined);
      }
      // Others may have what lay in a group that comes back.
      if ((operation.c || operation.t) && isWhole) left.add(id);
      if (known && operation.c) {
        const next = putBack(find, id, known, operation);
        if (isSameJson(next, known)) continue;
        if (next.parentId !== known.parentId) setFreed(id, undefined);
        if (next.parentId !== known.parentId || "ItemIndex" in s) placed.push(id);
        set(id, next);
        continue;
      }
      const isWritten = typeof s[TEXT] === "string";
      const here = isWritten && !isWhole ? textIn(checkpoint, id) : undefined;
      const joined = isWhole ? s : joinWithOthers(s, replaced, known!.properties);
      const text = isWritten ? writeText(here, operation, joined[TEXT] as string, edit) : undefined;
      const properties = isWhole
        ? s
        : applyPropertyPatch(known!.properties, {
            set: text ? { ...joined, [TEXT]: text.text } : joined,
            unset: u,
          });
      const to = parentId === undefined ? (known?.parentId ?? null) : parentId;
      // Whoever puts it somewhere means it to be there.
      if (parentId !== undefined) setFreed(id, undefined);
      let next: SharedEntity | null = { parentId: to, properties };
      const there = operation.i && isLayerRow(properties) && findPlace(find, id, known, next, operation);
      if (there) {
        if (to !== null && !records.has(to)) {
          setFreed(id, { inside: next, outside: there });
          freedNow.add(id);
        }
        next = there;
      } else if (to !== null && to !== known?.parentId && (!records.has(to) || isInside(to, id))) {
        next = known ? placeLike(known, properties) : leaveOutside(id, next, operation.i);
      }
      if (!next) {
        if (!operation.c) missed.push(operation);
        continue;
      }
      // Whoever knew of the group deletes it with its last layer.
      if (known && next.parentId !== known.parentId && operation.from !== known.parentId)
        left.add(known.parentId);
      const outlived = operation.f && freed.get(id);
      if (outlived) setFreed(id, { ...outlived, outside: next });
      set(id, next);
      if (text) setText(id, text);
      // A mask that is released comes among the layers.
      const isAmongOthers =
        known?.parentId !== next.parentId || kindOf(known.properties) !== kindOf(next.properties);
      if (!known || isAmongOthers || "ItemIndex" in s) placed.push(id);
    }
  }
  for (const [id, end] of ends) {
    const clip = records.get(id);
    if (clip && (clip.properties.Trim as { end?: number } | undefined)?.end !== end)
      set(id, withEnd(clip, end));
  }
  // Whoever deleted something named all of it that they saw: the rest is by others.
  for (const id of gone) {
    if (records.has(id)) continue;
    for (const child of [...(children.get(id) ?? [])]) {
      const outside = free(child, records.get(child)!);
      set(child, outside ?? undefined);
      if (outside) placed.push(child);
      else gone.push(child);
    }
  }
  // Of two who take the layers out of a group neither may see it empty.
  const isLayerIn = (id: string) => isLayerRow(records.get(id)!.properties);
  for (let at of left) {
    for (;;) {
      const group = at === null ? undefined : records.get(at);
      const inside = [...(children.get(at) ?? [])];
      if (!group || !("Group" in group.properties) || "MountPath" in group.properties) break;
      if (inside.some(isLayerIn)) break;
      const parts = [at!, ...inside];
      for (const id of parts) {
        for (const part of children.get(id) ?? []) if (!parts.includes(part)) parts.push(part);
      }
      for (const id of parts) set(id, undefined);
      gone.push(...parts);
      at = group.parentId;
    }
  }
  // Who brings back what went with it brings these back no more.
  for (const deletion of new Set([...goneTwice].flatMap((id) => goneWith.get(id) ?? []))) {
    const [twice, once] = [true, false].map(
      (isTwice) => new Map([...deletion].filter(([id]) => goneTwice.has(id) === isTwice)),
    );
    if (once!.size > 0)
      for (const part of [twice!, once!]) for (const id of part.keys()) goneWith.set(id, part);
  }
  const together = new Map(gone.flatMap((id) => (records.has(id) ? [] : [[id, tombstones.get(id)!]])));
  for (const id of together.keys()) goneWith.set(id, together);
  separate(checkpoint, placed, set);
  return {
    touched: new Set(before.keys()),
    before,
    textsBefore,
    freed: freedNow,
    missed,
    undo() {
      for (const [id, text] of textsBefore) setText(id, text);
      for (const [id, value] of freedBefore) setFreed(id, value);
      for (const [id, entity] of before) {
        setRecord(checkpoint, id, entity);
        const tombstone = tombstonesBefore.get(id);
        if (tombstone) tombstones.set(id, tombstone);
        else tombstones.delete(id);
      }
    },
  };
}

const timeOf = (properties: Properties | undefined) =>
  (properties?.Keyframe as { time?: number } | undefined)?.time;

/** The keyframe of a track at the moment of a new one. */
function findKeyframeAt(
  { records, children }: JournalCheckpoint,
  track: string | null,
  made: Properties,
): string | undefined {
  const time = timeOf(made);
  if (time === undefined) return undefined;
  return [...(children.get(track) ?? [])].find((id) => timeOf(records.get(id)?.properties) === time);
}

/**
 * Where a layer comes to that was put `meant`, or moved in what it lies in; null where all are gone that it was to lie in.
 * Somebody else may have put it or the groups around it elsewhere meanwhile.
 */
function findPlace(
  find: FindEntity,
  id: string,
  known: SharedEntity | undefined,
  meant: SharedEntity,
  { p, i: way, still, s = {}, u = [] }: Extract<LiveEditOp, { k: "put" }>,
): SharedEntity | null {
  if (known && p === undefined) {
    if (known.parentId === way![0]![0]) return meant;
    const { x, y, delay } = placeIn(find, known.parentId, way!);
    const isSet = (name: string) => name in s || u.includes(name);
    const place = { ...placeOf(known), ...(isSet("Position") && { x, y }), ...(isSet("Delay") && { delay }) };
    return { ...meant, properties: withPlace(meant.properties, place) };
  }
  const home = findHome(find, way!, id);
  if (home === undefined) return null;
  const there = placeIn(find, home, way!);
  const seen = known && still ? placeIn(find, home, wayOf(find, known)) : there;
  const isAsMeant = home === meant.parentId && isNear(seen, there);
  return isAsMeant ? meant : { parentId: home, properties: withPlace(meant.properties, seen) };
}

/** What can't go where it was meant to stays, with the place that it has there. */
function placeLike(known: SharedEntity, properties: Properties): SharedEntity {
  const rest = Object.entries(properties).filter(([name]) => !WITHIN_PARENT.includes(name));
  const place = Object.entries(known.properties).filter(([name]) => WITHIN_PARENT.includes(name));
  return { parentId: known.parentId, properties: Object.fromEntries([...rest, ...place]) };
}

/** Two people may have put something at the same place: what came later goes right above the other. */
function separate(
  { records, children }: JournalCheckpoint,
  placed: readonly string[],
  set: (id: string, entity: SharedEntity) => void,
) {
  const families = new Map<string | null, Map<string, Set<string>>>();
  const slotOf = ({ properties: has }: SharedEntity) => `${kindOf(has)}/${has.ItemIndex}`;
  for (const id of new Set(placed)) {
    const entity = records.get(id);
    const place = entity?.properties.ItemIndex;
    if (!entity || typeof place !== "number") continue;
    const { parentId, properties } = entity;
    let family = families.get(parentId);
    if (!family) {
      families.set(parentId, (family = new Map()));
      for (const sibling of children.get(parentId) ?? []) {
        const slot = slotOf(records.get(sibling)!);
        const others = family.get(slot);
        if (others) others.add(sibling);
        else family.set(slot, new Set([sibling]));
      }
    }
    const others = family.get(slotOf(entity))!;
    if (others.size === 1) continue;
    others.delete(id);
    const kind = kindOf(properties);
    let above = Number.POSITIVE_INFINITY;
    for (const sibling of children.get(parentId)!) {
      const has = records.get(sibling)!.properties;
      const at = has.ItemIndex;
      if (typeof at === "number" && at > place && at < above && kindOf(has) === kind) above = at;
    }
    const ItemIndex = above === Number.POSITIVE_INFINITY ? place + 1 : (place + above) / 2;
    const moved = { parentId, properties: { ...properties, ItemIndex } };
    set(id, moved);
    family.set(slotOf(moved), new Set([id]));
  }
}
