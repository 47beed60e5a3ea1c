import { isSameJson, type SharedEntity } from "@engine/store";

const PARENT = "parent";
/** Undoing a change of these leaves what others have made of them meanwhile by itself. */
const UNDONE_IN_PARTS = new Set(["Chars", "AdjustTargets/ids", "Template/images"]);

type Fields = Record<string, unknown>;
const hasFields = (value: unknown): value is Fields =>
  typeof value === "object" && value !== null && !Array.isArray(value) && Object.keys(value).length > 0;

/** All that people can change of an entity apart from the rest, each under its path: component, field, setting. */
function partsOf(entity: SharedEntity | undefined): Map<string, unknown> {
  const parts = new Map<string, unknown>();
  if (!entity) return parts;
  parts.set(PARENT, entity.parentId);
  for (const [name, value] of Object.entries(entity.properties)) {
    // A component without fields is there or not.
    if (!hasFields(value)) parts.set(name, value);
    else {
      for (const [field, part] of Object.entries(value)) {
        if (!hasFields(part)) parts.set(`${name}/${field}`, part);
        else for (const [key, setting] of Object.entries(part)) parts.set(`${name}/${field}/${key}`, setting);
      }
    }
  }
  return parts;
}

function assemble(parts: ReadonlyMap<string, unknown>): SharedEntity {
  const properties: Fields = {};
  for (const [path, value] of parts) {
    if (path === PARENT || value === undefined) continue;
    const [name, field, ...rest] = path.split("/") as [string, ...string[]];
    if (field === undefined) {
      properties[name] = value;
      continue;
    }
    const fields = { ...(properties[name] as Fields) };
    fields[field] = rest.length > 0 ? { ...(fields[field] as Fields), [rest.join("/")]: value } : value;
    properties[name] = fields;
  }
  return { parentId: (parts.get(PARENT) as string | null | undefined) ?? null, properties };
}

/** Values that follow each other so soon are one drag. */
const DRAG_MS = 1000;
const DRAGS_KEPT = 10;

/** What somebody else dragged: where it stood before, and what it passed. */
interface Drag {
  from: unknown;
  passed: { value: unknown; at: number }[];
  time: number;
}

/** Remembers what others wrote last, which the person's own undo has to leave alone. */
export function createOthersEdits() {
  const written = new Map<string, Map<string, { value: unknown; at: number }>>();
  /** The newest drags of each part, by its entity and path. */
  const drags = new Map<string, Drag[]>();
  let moment = 0;

  function noteDrag(id: string, key: string, from: unknown, value: unknown) {
    const known = drags.get(`${id} ${key}`) ?? [];
    drags.set(`${id} ${key}`, known);
    let last = known.at(-1);
    const time = Date.now();
    if (!last || time - last.time > DRAG_MS) {
      last = { from, passed: [], time };
      known.push(last);
      known.splice(0, known.length - DRAGS_KEPT);
    }
    last.time = time;
    last.passed.push({ value, at: moment });
  }

  /** Where a part stood before a drag by others that was going on at a moment, when it only passed `value` then. */
  function beforeDrag(id: string, key: string, value: unknown, at: number): Drag | undefined {
    return drags.get(`${id} ${key}`)?.find(({ passed }) => {
      const next = passed.findIndex((one) => one.at > at);
      return next > 0 && isSameJson(passed[next - 1]!.value, value);
    });
  }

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
        if (before && isSameJson(was.get(key), value)) continue;
        own.set(key, { value, at: moment });
        const from = was.get(key);
        if (typeof from === "number" && typeof value === "number") noteDrag(id, key, from, value);
      }
    },
    /** Whether something of an entity is as somebody else left it after the moment `since`. */
    has: (id: string, entity: SharedEntity, since: number): boolean =>
      written.has(id) &&
      // Whoever adds or moves a layer gives those beside it other numbers.
      [...partsOf(entity)].some(([key, value]) => key !== "ItemIndex" && isTheirs(id, key, value, since)),
    /**
     * What an undo made, but for places that the entity only passed while others dragged it: it goes back to where it
     * stood before. The undone step found it as it was at the moment `at`.
     */
    settle(id: string, before: SharedEntity, after: SharedEntity, at: number): SharedEntity {
      if (!written.has(id)) return after;
      const [was, now] = [partsOf(before), partsOf(after)];
      let isSettled = false;
      for (const [key, value] of now) {
        const drag = isSameJson(was.get(key), value) ? undefined : beforeDrag(id, key, value, at);
        if (!drag) continue;
        now.set(key, drag.from);
        isSettled = true;
      }
      return isSettled ? assemble(now) : after;
    },
    /** What an undo or redo that made `after` of `before` may make of it. */
    keep(id: string, before: SharedEntity, after: SharedEntity, since: number): SharedEntity {
      if (!written.has(id)) return after;
      const [was, now] = [partsOf(before), partsOf(after)];
      let isKept = false;
      for (const key of new Set([...was.keys(), ...now.keys()])) {
        const value = was.get(key);
        if (isSameJson(value, now.get(key)) || !isTheirs(id, key, value, since)) continue;
        const [name] = key.split("/", 1) as [string];
        const isStillThere = name in after.properties;
        if (isStillThere && UNDONE_IN_PARTS.has(key)) continue;
        now.set(key, value);
        isKept = true;
        if (isStillThere) continue;
        // Half a component means something else on each device.
        for (const [other, rest] of was) if (other.startsWith(`${name}/`)) now.set(other, rest);
      }
      return isKept ? assemble(now) : after;
    },
  };
}
