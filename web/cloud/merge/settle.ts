import { rippleSequentialChildren, ungroupEntities } from "@document/clips";
import type { AssetRecord } from "@document/sources";
import { isLayerRow, isSameJson, localEntityRows, type SharedEntity, shareEntityRow } from "@document/store";
import { createEditorWorld, createInertStore, type EditorWorld } from "@document/world/core";
import { instantiateEntityRows, serializeEntityRow } from "@document/world/rows";
import type { Entities } from "./layers";

// What follows from a merge is worked out by the editor's own operations, in a world that shows and stores nothing.

export type Media = readonly { record: object }[];

type Families = ReadonlyMap<string | null, readonly string[]>;
function familiesOf(entities: Entities): Families {
  const families = new Map<string | null, string[]>();
  for (const [id, { parentId }] of entities) {
    const family = families.get(parentId);
    if (family) family.push(id);
    else families.set(parentId, [id]);
  }
  return families;
}

/** An entity and all that is in it, parents first. */
function inside(top: string, families: Families): string[] {
  const found = [top];
  for (const id of found) found.push(...(families.get(id) ?? []));
  return found;
}

function openAside([top, ...rest]: readonly string[], entities: Entities, media: Media) {
  const { properties } = entities.get(top!)!;
  const of = new Map(rest.map((id) => [id, entities.get(id)!]));
  const rows = localEntityRows(new Map([[top!, { parentId: null, properties }], ...of]));
  const world = createEditorWorld("merge", null as unknown as AudioContext, createInertStore());
  for (const { record } of media) world.assets.set((record as AssetRecord).id, record as AssetRecord);
  let created = new Map<number, number>();
  // As it is stored: what follows from it is asked for later.
  world.history.untrack(() => {
    created = instantiateEntityRows(world, rows);
  });
  return { world, eids: new Map(rows.map(({ eid, velkEntityId }) => [velkEntityId!, created.get(eid)!])) };
}

function readComponents(world: EditorWorld, eid: number): SharedEntity["properties"] {
  const { properties } = shareEntityRow(serializeEntityRow(world, eid), () => undefined);
  const { ItemIndex, AdjustTargets, ...rest } = properties;
  return rest;
}

/** Takes over what the work on the side changed of an entity. */
function takeOver(
  merged: Map<string, SharedEntity>,
  id: string,
  before: SharedEntity["properties"],
  now: SharedEntity["properties"],
) {
  const { parentId, ...entity } = merged.get(id)!;
  const properties: Record<string, unknown> = { ...entity.properties };
  for (const name of new Set([...Object.keys(before), ...Object.keys(now)])) {
    if (isSameJson(before[name], now[name])) continue;
    if (now[name] === undefined) delete properties[name];
    else properties[name] = now[name];
  }
  merged.set(id, { parentId, properties });
}

/** Gives a layer that lost its `group` the look and the time that it had in it. `from` are all as they were then. */
export function keepLook(
  merged: Map<string, SharedEntity>,
  { id: layer, group, from }: { id: string; group: string; from: Entities },
  media: Media,
): void {
  const families = familiesOf(from);
  const all = inside(group, families);
  const { world, eids } = openAside(all, from, media);
  const moved = inside(layer, families).filter((id) => merged.has(id));
  const before = new Map(moved.map((id) => [id, readComponents(world, eids.get(id)!)]));
  // From the outermost inwards: each hands its layers on to the next.
  for (const id of all) {
    if (!merged.has(id) && "Group" in from.get(id)!.properties)
      ungroupEntities(world, [eids.get(id)!], "Ungroup");
  }
  for (const [id, components] of before)
    takeOver(merged, id, components, readComponents(world, eids.get(id)!));
}

/** Puts the clips of sequences one after another, where both sides changed something in them. */
export function playInTurn(
  merged: Map<string, SharedEntity>,
  sides: readonly Entities[],
  media: Media,
): void {
  const sequences = [...merged].flatMap(([id, { properties }]) => ("Sequential" in properties ? id : []));
  if (sequences.length === 0) return;
  const families = familiesOf(merged);
  const isLayer = (of: Entities) => (id: string) => isLayerRow(of.get(id)!.properties);
  /** When all in a sequence plays: a group lasts as long as what is in it. */
  const timesOf = (sequence: string, entities: Entities, of: Families) =>
    entities.has(sequence) &&
    Object.fromEntries(
      inside(sequence, of)
        .filter(isLayer(entities))
        .map((id) => {
          const { parentId: parent, properties } = entities.get(id)!;
          const { Delay, Trim, PlaybackRate } = properties;
          return [id, { parent, Delay, Trim, PlaybackRate }];
        }),
    );
  const before = sides.map((side) => ({ side, families: familiesOf(side) }));
  for (const sequence of sequences) {
    const times = timesOf(sequence, merged, families);
    if (before.some((of) => isSameJson(timesOf(sequence, of.side, of.families), times))) continue;
    // Of clips that begin together the lower one in the list comes first.
    const { world, eids } = openAside(inside(sequence, families), merged, media);
    const clips = (families.get(sequence) ?? []).filter(isLayer(merged));
    const was = clips.map((id) => readComponents(world, eids.get(id)!));
    rippleSequentialChildren(world, eids.get(sequence)!);
    for (const [at, id] of clips.entries())
      takeOver(merged, id, was[at]!, readComponents(world, eids.get(id)!));
  }
}
