import { rippleSequentialChildren, ungroupEntities } from "@document/clips";
import type { AssetRecord } from "@document/sources";
import { type EntityRecord, type EntityRecords, isSameJson, materializeEntityRecords } from "@document/store";
import { createEditorWorld, createInertStore, type EditorWorld } from "@document/world/core";
import { instantiateEntityRows, serializeEntityRow } from "@document/world/rows";
import { isLayer, type MergedLayers } from "./layers";

// What follows from a merge is worked out by the editor's own operations, in a world that shows and stores nothing.

type Media = readonly { record: object }[];

type Families = ReadonlyMap<string | null, readonly EntityRecord[]>;
function familiesOf(records: EntityRecords): Families {
  const families = new Map<string | null, EntityRecord[]>();
  for (const record of records.values()) {
    const family = families.get(record.placement.parentId);
    if (family) family.push(record);
    else families.set(record.placement.parentId, [record]);
  }
  return families;
}

/** An entity and all that is in it, parents first. */
function inside(top: EntityRecord, families: Families): EntityRecord[] {
  const found = [top];
  for (const { id } of found) for (const child of families.get(id) ?? []) found.push(child);
  return found;
}

function openAside([top, ...rest]: readonly EntityRecord[], media: Media) {
  const root = { ...top!, placement: { ...top!.placement, parentId: null } };
  const rows = materializeEntityRecords(new Map([root, ...rest].map((record) => [record.id, record])), []);
  const world = createEditorWorld("merge", null as unknown as AudioContext, createInertStore());
  for (const { record } of media) world.assets.set((record as AssetRecord).id, record as AssetRecord);
  let created = new Map<number, number>();
  // As it is stored: what follows from it is asked for later.
  world.history.untrack(() => {
    created = instantiateEntityRows(world, rows);
  });
  return { world, eids: new Map(rows.map(({ eid, velkEntityId }) => [velkEntityId!, created.get(eid)!])) };
}

function readComponents(world: EditorWorld, eid: number): Record<string, unknown> {
  const {
    id,
    eid: _,
    ChildOf,
    ItemIndex,
    velkEntityId,
    AdjustTargets,
    ...rest
  } = serializeEntityRow(world, eid);
  return rest;
}

/** Takes over what the work on the side changed of an entity. */
function takeOver(
  merged: Map<string, EntityRecord>,
  id: string,
  before: Record<string, unknown>,
  now: Record<string, unknown>,
) {
  const record = merged.get(id)!;
  const properties: Record<string, unknown> = { ...record.properties };
  for (const name of new Set([...Object.keys(before), ...Object.keys(now)])) {
    if (isSameJson(before[name], now[name])) continue;
    if (now[name] === undefined) delete properties[name];
    else properties[name] = now[name];
  }
  merged.set(id, { ...record, properties });
}

/** Gives layers that lost their group the look and the time that they had in it. */
export function keepLooks(
  merged: Map<string, EntityRecord>,
  freed: MergedLayers["freed"],
  media: Media,
): void {
  for (const group of new Set(freed.map((layer) => layer.group))) {
    const layers = freed.filter((layer) => layer.group === group);
    const { from } = layers[0]!;
    const top = from.get(group);
    if (!top) continue;
    const families = familiesOf(from);
    const all = inside(top, families);
    const { world, eids } = openAside(all, media);
    const moved = layers
      .flatMap(({ id }) => inside(from.get(id)!, families))
      .filter(({ id }) => merged.has(id));
    const before = new Map(moved.map(({ id }) => [id, readComponents(world, eids.get(id)!)]));
    // From the outermost inwards: each hands its layers on to the next.
    for (const { id, properties } of all) {
      if (!merged.has(id) && "Group" in properties) ungroupEntities(world, [eids.get(id)!], "Ungroup");
    }
    for (const [id, components] of before) {
      takeOver(merged, id, components, readComponents(world, eids.get(id)!));
    }
  }
}

/** Puts the clips of sequences one after another, where both sides changed something in them. */
export function playInTurn(
  merged: Map<string, EntityRecord>,
  sides: readonly EntityRecords[],
  media: Media,
): void {
  const sequences = [...merged.values()].filter(({ properties }) => "Sequential" in properties);
  if (sequences.length === 0) return;
  const families = familiesOf(merged);
  /** When all in a sequence plays: a group lasts as long as what is in it. */
  const timesOf = (sequence: EntityRecord | undefined, of: Families) =>
    sequence &&
    Object.fromEntries(
      inside(sequence, of)
        .filter(isLayer)
        .map(({ id, placement, properties: { Delay, Trim, PlaybackRate } }) => [
          id,
          { parent: placement.parentId, Delay, Trim, PlaybackRate },
        ]),
    );
  const before = sides.map((side) => ({ side, families: familiesOf(side) }));
  for (const sequence of sequences) {
    const times = timesOf(sequence, families)!;
    if (before.some((of) => isSameJson(timesOf(of.side.get(sequence.id), of.families), times))) continue;
    const all = inside(sequence, families);
    // Of clips that begin together the lower one in the list comes first.
    const { world, eids } = openAside(all, media);
    const clips = (families.get(sequence.id) ?? []).filter(isLayer);
    const was = clips.map(({ id }) => readComponents(world, eids.get(id)!));
    rippleSequentialChildren(world, eids.get(sequence.id)!);
    for (const [at, { id }] of clips.entries())
      takeOver(merged, id, was[at]!, readComponents(world, eids.get(id)!));
  }
}
