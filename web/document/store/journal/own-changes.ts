import type { ProjectDocument } from "../document";
import { openProjectDatabase } from "../project-database";
import {
  type ArrivedEdits,
  CANVAS_COLOUR,
  HEAD,
  hasArrived,
  type JournalRow,
  type PlaceInRoom,
} from "./capture";
import { localEntityRow, type SharedEntity, shareEntityRows } from "./shared-entity";

/** What a device changed of a project that nobody else knows, and how far the rest goes in the project's room. */
export interface OwnChanges {
  rows: readonly JournalRow[];
  place?: PlaceInRoom;
  /** The newest edits of the room that are in it. */
  got?: ArrivedEdits;
}

/** Reads a copy together with what of it nobody else knows. Others may change it meanwhile. */
export async function readWithOwnChanges<Copy>(
  projectId: string,
  read: () => Promise<Copy>,
): Promise<{ copy: Copy; own: OwnChanges }> {
  const database = await openProjectDatabase(projectId);
  const { place: before, past } = (await database.get("journal", HEAD.id)) ?? HEAD;
  const copy = await read();
  const all = await database.getAll("journal");
  const place = all.find(({ id }) => id === HEAD.id)?.place;
  const rows = all.filter(({ id }) => id !== HEAD.id);
  if (!place || before?.room !== place.room) return { copy, own: { rows } };
  return { copy, own: { rows, place: { ...place, all: before.all }, ...(past && { got: past.got }) } };
}

/** The same when the others have got these edits: what this device sent in its last moment is among them. */
export const withoutArrived = (own: OwnChanges, got: ArrivedEdits): OwnChanges => ({
  ...own,
  rows: own.rows.filter(({ sent }) => !sent || !hasArrived(sent, got)),
});

/**
 * A device's copy as the others know it. `older` is what it once had in common with the account: from there come the
 * files, of which nobody knows when each of them got here, and what the journal doesn't tell.
 */
export function withoutOwnChanges(
  local: ProjectDocument,
  { rows }: OwnChanges,
  older: ProjectDocument,
): ProjectDocument {
  const changed = new Set(rows.map(({ id }) => id));
  const { background } = (changed.has(CANVAS_COLOUR) ? older : local).world;
  const before = shareEntityRows(older.entities);
  const known = new Map<string, SharedEntity>();
  for (const { id, eid, known: entity = before.get(id) } of rows) {
    if (eid !== undefined && entity) known.set(id, entity);
  }
  const here = new Map(local.entities.map((row) => [row.velkEntityId!, row]));
  let count = local.entities.reduce((most, { eid }) => Math.max(most, eid), 0);
  const eids = new Map<string, number>();
  for (const id of known.keys()) eids.set(id, here.get(id)?.eid ?? ++count);
  const eidOf = (id: string) => eids.get(id) ?? (changed.has(id) ? undefined : here.get(id)?.eid);
  const entities = local.entities.filter(({ velkEntityId }) => !changed.has(velkEntityId!));
  for (const [id, entity] of known) entities.push(localEntityRow(id, entity, eidOf));
  return { ...older, entities, world: { ...older.world, background } };
}

/** What others have had and this device alone has deleted, as it was. */
export function findOwnDeletions(
  local: ProjectDocument,
  { rows }: OwnChanges,
): readonly { id: string; known: SharedEntity }[] {
  const here = new Set(local.entities.map(({ velkEntityId }) => velkEntityId));
  return rows.flatMap(({ id, known, lost }) => {
    const last = lost ?? known;
    return last && !here.has(id) ? { id, known: last } : [];
  });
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
