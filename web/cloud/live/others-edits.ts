import { isSameJson, type SharedEntity } from "@engine/store";

const PARENT = "parent";

type Fields = Record<string, unknown>;
const isFields = (value: unknown): value is Fields =>
  typeof value === "object" && value !== null && !Array.isArray(value);

/** All that people can change of an entity apart from the rest, each under a name of its own. */
function partsOf(entity: SharedEntity | undefined): Map<string, unknown> {
  const parts = new Map<string, unknown>();
  if (!entity) return parts;
  parts.set(PARENT, entity.parentId);
  for (const [name, value] of Object.entries(entity.properties)) {
    // A component without fields is there or not.
    if (!isFields(value) || Object.keys(value).length === 0) parts.set(name, value);
    else for (const [field, part] of Object.entries(value)) parts.set(`${name}.${field}`, part);
  }
  return parts;
}

function assemble(parts: ReadonlyMap<string, unknown>): SharedEntity {
  const properties: Fields = {};
  for (const [key, value] of parts) {
    const [name, field] = key.split(/\.(.*)/s) as [string, string?];
    if (key === PARENT || value === undefined) continue;
    if (field === undefined) properties[name] = value;
    else properties[name] = { ...(properties[name] as Fields), [field]: value };
  }
  return { parentId: (parts.get(PARENT) as string | null | undefined) ?? null, properties };
}

/** Remembers what others wrote last, which the person's own undo has to leave alone. */
export function createOthersEdits() {
  const written = new Map<string, Map<string, { value: unknown; at: number }>>();
  let moment = 0;
  const isTheirs = (id: string, key: string, value: unknown, since: number) => {
    const last = written.get(id)?.get(key);
    return last !== undefined && last.at > since && isSameJson(last.value, value);
  };
  return {
    get moment() {
      return moment;
    },
    /** Somebody else made `after` of `before`. */
    note(id: string, before: SharedEntity | undefined, after: SharedEntity | undefined): void {
      moment++;
      if (!after) return void written.delete(id);
      const [was, now] = [partsOf(before), partsOf(after)];
      const own = written.get(id) ?? new Map();
      written.set(id, own);
      for (const key of new Set([...was.keys(), ...now.keys()])) {
        const value = now.get(key);
        if (!before || !isSameJson(was.get(key), value)) own.set(key, { value, at: moment });
      }
    },
    /** Whether something of an entity is as somebody else left it after the moment `since`. */
    has: (id: string, entity: SharedEntity, since: number): boolean =>
      written.has(id) &&
      // Whoever adds or moves a layer gives those beside it other numbers.
      [...partsOf(entity)].some(([key, value]) => key !== "ItemIndex" && isTheirs(id, key, value, since)),
    /** What an undo or redo that made `after` of `before` may make of it. */
    keep(id: string, before: SharedEntity, after: SharedEntity, since: number): SharedEntity {
      if (!written.has(id)) return after;
      const [was, now] = [partsOf(before), partsOf(after)];
      let isKept = false;
      for (const key of new Set([...was.keys(), ...now.keys()])) {
        const value = was.get(key);
        if (isSameJson(value, now.get(key)) || !isTheirs(id, key, value, since)) continue;
        now.set(key, value);
        isKept = true;
        const [name] = key.split(".", 1);
        if (name! in after.properties) continue;
        // Half a component means something else on each device.
        for (const [other, rest] of was) if (other.startsWith(`${name}.`)) now.set(other, rest);
      }
      return isKept ? assemble(now) : after;
    },
  };
}
