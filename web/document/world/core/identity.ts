import { isRecord } from "@contracts/values";
import type { EditorWorld } from "./world";

/**
 * Durable ids: the names by which entities are known on other devices, while entity ids only count within
 * one stored project.
 */
export interface EntityIdentityBinding {
  localEid: number;
  entityId: string;
  parentId?: string;
}
export interface EntityIdentityIndex {
  version: 1;
  bindings: EntityIdentityBinding[];
}

export const isDurableEntityId = (value: unknown): value is string =>
  typeof value === "string" && /^[A-Za-z0-9_-]{21}$/.test(value);

export const durableIdOf = (world: EditorWorld, eid: number): string | null =>
  world.durableIds.get(eid) ?? null;

/** The durable id of an entity stored before there were any: the same on every device. */
export async function deriveDurableEntityId(projectId: string, eid: number): Promise<string> {
  const text = new TextEncoder().encode(`${projectId}/${eid}`);
  const digest = new Uint8Array(await crypto.subtle.digest("SHA-256", text));
  return btoa(String.fromCharCode(...digest.subarray(0, 16)))
    .replaceAll("+", "-")
    .replaceAll("/", "_")
    .slice(0, 21);
}

const isLocalEid = (value: unknown): value is number => Number.isInteger(value) && (value as number) > 0;

/** The bindings of a stored index by local id; null when there is no index. */
export function parseEntityIdentityIndex(value: unknown): Map<number, EntityIdentityBinding> | null {
  if (value === undefined || value === null) return null;
  if (!isRecord(value)) throw new Error("Malformed entity identity index");
  if (value.version !== 1 || !Array.isArray(value.bindings)) {
    throw new Error("Unsupported entity identity index");
  }
  const byEid = new Map<number, EntityIdentityBinding>();
  const seen = new Set<string>();
  for (const binding of value.bindings as unknown[]) {
    if (!isRecord(binding)) throw new Error("Malformed entity identity binding");
    const { localEid, entityId, parentId } = binding;
    if (!isLocalEid(localEid)) throw new Error("Malformed entity identity local eid");
    if (!isDurableEntityId(entityId)) throw new Error("Malformed durable entity id");
    if (parentId !== undefined && !isDurableEntityId(parentId)) {
      throw new Error("Malformed durable parent id");
    }
    if (byEid.has(localEid)) throw new Error("Duplicate entity identity local eid");
    if (seen.has(entityId)) throw new Error("Duplicate durable entity id");
    seen.add(entityId);
    byEid.set(localEid, binding as unknown as EntityIdentityBinding);
  }
  return byEid;
}

interface IdentifiableRow {
  eid: number;
  ChildOf?: number;
  velkEntityId?: string;
}

/** Whether an index says just what the rows say themselves, as nearly all do: then nothing else has to be checked. */
function isIndexOf<Row extends IdentifiableRow>(
  index: unknown,
  rows: readonly Row[],
): index is EntityIdentityIndex {
  if (!isRecord(index) || index.version !== 1 || !Array.isArray(index.bindings)) return false;
  const bindings = index.bindings as (EntityIdentityBinding | null)[];
  if (bindings.length !== rows.length) return false;
  const ids = new Map(rows.map((row) => [row.eid, row.velkEntityId]));
  const isSame = (row: Row, at: number) => {
    const binding = bindings[at];
    const isNext = isLocalEid(row.eid) && (at === 0 || rows[at - 1].eid < row.eid);
    const parentId = row.ChildOf === undefined ? undefined : ids.get(row.ChildOf);
    return (
      isNext &&
      isDurableEntityId(row.velkEntityId) &&
      binding?.localEid === row.eid &&
      binding.entityId === row.velkEntityId &&
      binding.parentId === parentId
    );
  };
  return rows.every(isSame) && new Set(ids.values()).size === rows.length;
}

/**
 * Stored rows, each with its durable id, and the index that ties them together. An index given is
 * checked against the rows; without one, rows without an id get one derived from the project and their eid.
 */
export async function bindDurableEntityIds<Row extends IdentifiableRow>(
  projectId: string,
  rows: readonly Row[],
  index?: unknown,
): Promise<{ entities: (Row & { velkEntityId: string })[]; index: EntityIdentityIndex }> {
  if (!projectId) throw new Error("Malformed project id");
  if (isIndexOf(index, rows)) return { entities: rows as (Row & { velkEntityId: string })[], index };
  const known = parseEntityIdentityIndex(index);
  const idOf = new Map<number, string>();
  const taken = new Set<string>();
  const entities: (Row & { velkEntityId: string })[] = [];
  for (const row of rows) {
    const { eid } = row;
    if (!isLocalEid(eid) || idOf.has(eid)) throw new Error("Malformed or duplicate entity eid");
    const binding = known?.get(eid);
    if (known && !binding) throw new Error(`Missing identity binding for eid ${eid}`);
    const inline = isDurableEntityId(row.velkEntityId) ? row.velkEntityId : null;
    if (known && !inline && row.velkEntityId !== undefined) {
      throw new Error(`Malformed inline entity id for eid ${eid}`);
    }
    if (inline && binding && inline !== binding.entityId) {
      throw new Error(`Contradictory entity identity for eid ${eid}`);
    }
    const id = inline ?? binding?.entityId ?? (await deriveDurableEntityId(projectId, eid));
    if (taken.has(id)) throw new Error(`Duplicate durable entity id ${id}`);
    taken.add(id);
    idOf.set(eid, id);
    // Of ten thousand rows nearly all have theirs: copying them takes longer than all checks.
    entities.push(
      row.velkEntityId === id ? (row as Row & { velkEntityId: string }) : { ...row, velkEntityId: id },
    );
  }
  if (known && known.size !== rows.length) {
    throw new Error("Entity identity index contains an unknown eid");
  }
  const bindings = entities.map((row): EntityIdentityBinding => {
    const parentId = row.ChildOf === undefined ? undefined : idOf.get(row.ChildOf);
    const binding = known?.get(row.eid);
    if (binding && binding.parentId !== parentId) {
      throw new Error(`Contradictory parent identity for eid ${row.eid}`);
    }
    if (binding) return binding;
    return { localEid: row.eid, entityId: row.velkEntityId, ...(parentId !== undefined && { parentId }) };
  });
  bindings.sort((a, b) => a.localEid - b.localEid);
  return { entities, index: { version: 1, bindings } };
}
