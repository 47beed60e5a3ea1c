import type { ProjectDocument } from "../document";
import { openProjectDatabase } from "../project-database";
import { isSameJson } from "./canonical";
import { CANVAS_COLOUR, HEAD, isOwnWork, type JournalRow } from "./capture";
import type { KeptText } from "./letters";
import { localEntityRow, type SharedEntity, shareEntityRows } from "./shared-entity";

/** What a device changed of a project that nobody else knows. */
export interface OwnChanges {
  rows: readonly JournalRow[];
  /** All edits of the project's room up to this one are in the rest. */
  seq?: number | undefined;
  /** Who wrote the letters of texts, as all know it. */
  letters?: readonly KeptText[];
}

const MOST_TRIES = 5;

/** Reads a copy together with what of it nobody else knows. Others may change it meanwhile. */
export async function readWithOwnChanges<Copy>(
  projectId: string,
  read: () => Promise<Copy>,
): Promise<{ copy: Copy; own: OwnChanges }> {
  const database = await openProjectDatabase(projectId);
  for (let before = await database.getAll("journal"), tries = 1; ; tries++) {
    const copy = await read();
    const all = await database.getAll("journal");
    // What is written goes together with the journal.
    const isSame = isSameJson(before, all);
    const seq = isSame ? all.find(({ id }) => id === HEAD.id)?.seq : undefined;
    if (isSame || tries === MOST_TRIES) {
      const rows = all.filter(({ text }) => !text);
      return { copy, own: { rows, seq, letters: all.flatMap(({ text }) => text ?? []) } };
    }
    before = all;
  }
}

/** The ids of own edits that went to the room, or were to go there. */
export const editsIn = ({ rows }: OwnChanges): string[] => rows.flatMap(({ id, ops }) => (ops ? id : []));

/** The same when these of its edits have arrived. */
export function withoutArrived(own: OwnChanges, arrived: readonly string[]): OwnChanges {
  const left = own.rows.filter(({ id, ops }) => !ops || !arrived.includes(id));
  const changed = new Set(left.flatMap(({ ops = [] }) => ops.flatMap((op) => ("e" in op ? op.e : []))));
  return { ...own, rows: left.filter(({ id, isInEdits }) => !isInEdits || changed.has(id)) };
}

/** Whether the copy holds just what all have. */
export const isAllShared = ({ rows }: OwnChanges): boolean => !rows.some(isOwnWork);

/**
 * A device's copy as the others know it. `older` is what it once had in common with the account: from there come the
 * files, of which nobody knows when each of them got here, and what the journal doesn't tell.
 */
export function withoutOwnChanges(
  local: ProjectDocument,
  { rows }: OwnChanges,
  older: ProjectDocument,
): ProjectDocument {
  const isOwnColour = ({ id, ops }: JournalRow) => id === CANVAS_COLOUR || ops?.some(({ k }) => k === "bg");
  const { background } = (rows.some(isOwnColour) ? older : local).world;
  const before = shareEntityRows(older.entities);
  const entities = exchangeEntities(local, rows, ({ id, known = before.get(id) }) => known);
  return { ...older, entities, world: { ...older.world, background } };
}

/** An open project as its room has it: without the person's edits that are on their way there. */
export const asInRoom = (local: ProjectDocument, { rows }: OwnChanges): ProjectDocument => ({
  ...local,
  entities: exchangeEntities(
    local,
    rows.filter(({ isInEdits }) => isInEdits),
    ({ known }) => known,
  ),
});

function exchangeEntities(
  { entities }: ProjectDocument,
  rows: readonly JournalRow[],
  find: (row: JournalRow) => SharedEntity | null | undefined,
) {
  const changed = new Set(rows.flatMap(({ id, eid }) => (eid === undefined ? [] : id)));
  if (changed.size === 0) return entities;
  const known = new Map<string, SharedEntity>();
  for (const row of rows) {
    const entity = row.eid === undefined ? null : find(row);
    if (entity) known.set(row.id, entity);
  }
  const here = new Map(entities.map((row) => [row.velkEntityId!, row]));
  let count = entities.reduce((most, { eid }) => Math.max(most, eid), 0);
  const eids = new Map<string, number>();
  for (const id of known.keys()) eids.set(id, here.get(id)?.eid ?? ++count);
  const eidOf = (id: string) => eids.get(id) ?? (changed.has(id) ? undefined : here.get(id)?.eid);
  const kept = entities.filter(({ velkEntityId }) => !changed.has(velkEntityId!));
  return [...kept, ...Array.from(known, ([id, entity]) => localEntityRow(id, entity, eidOf))];
}

/** What others have had and this device alone has deleted, as it was. */
export function findOwnDeletions(
  local: ProjectDocument,
  { rows }: OwnChanges,
): readonly { id: string; known: SharedEntity }[] {
  const here = new Set(local.entities.map(({ velkEntityId }) => velkEntityId));
  return rows.flatMap(({ id, known }) => (known && !here.has(id) ? { id, known } : []));
}

/**
 * The version that two copies were made from, with what came here only later and was deleted: whoever has it still would
 * seem to have made it since.
 */
export function withOwnDeletions(
  local: ProjectDocument,
  own: OwnChanges,
  older: ProjectDocument,
): ProjectDocument {
  const eids = new Map(older.entities.map(({ eid, velkEntityId }) => [velkEntityId!, eid]));
  let count = older.entities.reduce((most, { eid }) => Math.max(most, eid), 0);
  const later = findOwnDeletions(local, own).filter(({ id }) => !eids.has(id));
  for (const { id } of later) eids.set(id, ++count);
  const rows = later.map(({ id, known }) => localEntityRow(id, known, (of) => eids.get(of)));
  return { ...older, entities: [...older.entities, ...rows] };
}
