import { isRecord } from "@contracts/values";
import type { Component, ComponentStores, RecordStore, Tag } from "@document/world/core";
import {
  type EntityRow,
  STORED_COMPONENTS,
  type StoredComponent,
  type StoredKind,
} from "@document/world/rows";

function holds(kind: StoredKind | undefined, value: unknown): boolean {
  // A stored null says that the field is not set.
  if (value === null || value === undefined) return true;
  if (kind === "text") return typeof value === "string";
  if (kind === "boolean") return typeof value === "boolean";
  if (kind === "list") return Array.isArray(value);
  if (kind === "record") return isRecord(value);
  // Of numbers that are none the world makes the default.
  return typeof value === "number" || typeof value === "boolean";
}

/** Columns are arrays, which hold no higher places than 2^32 - 2, and new entities count on from the highest id. */
const HIGHEST_ENTITY_ID = 2 ** 31;

export const isEntityId = (value: unknown): value is number =>
  Number.isSafeInteger(value) && (value as number) > 0 && (value as number) <= HIGHEST_ENTITY_ID;

/** Whether a stored row names itself: its key is its entity id as text. */
export function isEntityRow(row: unknown): row is EntityRow {
  return isRecord(row) && isEntityId(row.eid) && row.id === String(row.eid);
}

const storedByName = new Map<string, StoredComponent>(
  STORED_COMPONENTS.map((stored) => [stored.name, stored]),
);

/** Throws, naming the field, when a row holds something that its component can't take. */
export function checkRowFields(components: ComponentStores, row: EntityRow): void {
  for (const name of Object.keys(row)) {
    const stored = storedByName.get(name);
    if (!stored) continue;
    const value = row[name];
    const { holds: kinds } = stored;
    const store = components[stored.name] as Component;
    if ((store as Tag).tag === true) continue;
    if (Array.isArray(store)) {
      if (!holds(kinds as StoredKind | undefined, value))
        throw new Error(`${name} holds ${JSON.stringify(value)}`);
      continue;
    }
    if (!isRecord(value)) throw new Error(`${name} is no record`);
    for (const field in store as RecordStore) {
      const given = Object.hasOwn(value, field) ? value[field] : undefined;
      if (!holds((kinds as Record<string, StoredKind> | undefined)?.[field], given)) {
        throw new Error(`${name}.${field} holds ${JSON.stringify(given)}`);
      }
    }
  }
}
