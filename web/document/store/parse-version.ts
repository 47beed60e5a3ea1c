import type { EntityRow } from "@document/world/rows";
import { isEntityRow } from "./row-check";

// Whoever reads one saved version of a project often reads another one right after it, as when two copies are merged.
// Of thousands of layers nearly all are the same text in both: those are read once, and both versions have the same
// records.

interface ReadVersion {
  json: string;
  document: { entities: EntityRow[]; entityIdentity?: unknown };
}

/** By their lists of entities, for as long as somebody has these. */
const versions = new WeakMap<readonly EntityRow[], ReadVersion>();
let newest: WeakRef<readonly EntityRow[]> | undefined;

/** Stands between two entities. In the words of a layer its quotes would be escaped. */
const BETWEEN = '},{"id":"';
const NEXT_ENTITY = /\},\{"id":"(?=\d+","eid":)/;
const IDENTITY = /"entityIdentity":(\{"version":1,"bindings":\[[^\]]*\]\})/;

/** Whether an entity's text begins as `NEXT_ENTITY` expects it. */
function isUsual(entity: unknown): boolean {
  if (!isEntityRow(entity)) return false;
  let before = "";
  for (const name in entity) {
    if (before) return before === "id" && name === "eid";
    before = name;
  }
  return false;
}

/** Null where the texts aren't as alike as two versions are. */
function parseLike(json: string, { json: before, document }: ReadVersion): ReadVersion["document"] | null {
  const headOf = (text: string) => text.slice(0, text.indexOf("["));
  const { entities } = document;
  if (headOf(json) !== headOf(before) || !entities.every(isUsual)) return null;
  const [known, parts] = [before.split(NEXT_ENTITY), json.split(NEXT_ENTITY)] as const;
  if (known.length !== entities.length) return null;
  const same = new Map<number, EntityRow>();
  // The first and the last one stand with what is around the entities.
  for (let place = 1, at = 1; place < parts.length - 1; place++) {
    const part = parts[place]!;
    if (part !== known[at]) {
      // They are in the order of their numbers.
      const eid = Number.parseInt(part, 10);
      while (at < known.length - 1 && Number.parseInt(known[at]!, 10) < eid) at++;
      if (part !== known[at]) continue;
    }
    same.set(place, entities[at]!);
    parts[place] = '","eid":0';
  }
  const end = parts.pop()!;
  const identity = IDENTITY.exec(end)?.[1];
  const hasSameIds = identity !== undefined && identity === IDENTITY.exec(known.at(-1)!)?.[1];
  parts.push(hasSameIds ? end.replace(identity, "0") : end);
  const read = JSON.parse(parts.join(BETWEEN)) as ReadVersion["document"];
  if (read.entities.length !== parts.length) return null;
  for (const [place, entity] of same) {
    const { id, eid } = read.entities[place]!;
    if (id !== "" || eid !== 0) return null;
    read.entities[place] = entity;
  }
  if (hasSameIds) {
    if (read.entityIdentity !== 0) return null;
    read.entityIdentity = document.entityIdentity;
  }
  return read;
}

/** What `JSON.parse` makes of a saved version. Its entities may be in other versions, too: nobody may change them. */
export function parseVersion(json: string): unknown {
  const entities = newest?.deref();
  const known = entities && versions.get(entities);
  let document: Partial<ReadVersion["document"]> | null = null;
  try {
    document = known ? parseLike(json, known) : null;
  } catch {
    // Damaged: reading the whole tells where.
  }
  document ??= JSON.parse(json) as Partial<ReadVersion["document"]> | null;
  if (Array.isArray(document?.entities)) {
    // Only the newest is compared with: the text of another one would lie in memory as long as its layers.
    if (entities) versions.delete(entities);
    versions.set(document.entities, { json, document: document as ReadVersion["document"] });
    newest = new WeakRef(document.entities);
  }
  return document;
}
