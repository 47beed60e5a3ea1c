import { type EntityRow, storedNames } from "@document/world/rows";

export type Properties = Readonly<Record<string, unknown>>;

const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null;

/** Whether two values are the same JSON, in whatever order their fields stand. */
export function isSameJson(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (!isObject(a) || !isObject(b) || Array.isArray(a) !== Array.isArray(b)) return false;
  if (Array.isArray(a) && a.length !== b.length) return false;
  for (const key in a) if (!isSameJson(a[key], Object.hasOwn(b, key) ? b[key] : undefined)) return false;
  for (const key in b) if (b[key] !== undefined && !Object.hasOwn(a, key)) return false;
  return true;
}

const isPlainRecord = (value: unknown): value is Record<string, unknown> => {
  if (typeof value !== "object" || value === null) return false;
  const prototype = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
};

/**
 * A copy that is the same JSON on every device: keys in the order of their codes, nothing without a value. Throws for
 * what JSON can't hold; `path` names the value in the message.
 */
export function canonicalizeJson(value: unknown, path: string): unknown {
  if (value === null || typeof value === "string" || typeof value === "boolean") return value;
  if (typeof value === "number") {
    if (!Number.isFinite(value)) throw new Error(`Non-finite JSON number at ${path}`);
    return value;
  }
  if (Array.isArray(value)) {
    return Array.from(value, (item, at) =>
      item === undefined ? null : canonicalizeJson(item, `${path}[${at}]`),
    );
  }
  if (!isPlainRecord(value)) throw new Error(`Non-JSON entity value at ${path}`);
  const keys = Object.keys(value)
    .filter((key) => value[key] !== undefined)
    .sort();
  // Entries keep a foreign field named "__proto__" a field.
  return Object.fromEntries(keys.map((key) => [key, canonicalizeJson(value[key], `${path}.${key}`)]));
}

/** These count on one device only; who lies in what is told by durable ids. */
const LOCAL_FIELDS = new Set<string>([
  ...["id", "eid", "ChildOf", "velkEntityId"],
  ...storedNames(({ own }) => own === "view"),
]);

/** The components of a stored row as other devices may have them. */
export function canonicalProperties(row: Partial<EntityRow>): Properties {
  const names = Object.keys(row).filter((name) => !LOCAL_FIELDS.has(name));
  return canonicalizeJson(
    Object.fromEntries(names.map((name) => [name, row[name]])),
    `entity ${row.eid}`,
  ) as Properties;
}

/** What turns some properties into others. Both parts may be missing, but not at once. */
export interface PropertyPatch {
  set?: Properties;
  unset?: readonly string[];
}

/** Null when nothing differs. */
export function diffProperties(before: Properties, after: Properties): PropertyPatch | null {
  const set = Object.entries(after).filter(([name, value]) => !isSameJson(before[name], value));
  const unset = Object.keys(before).filter((name) => !Object.hasOwn(after, name));
  if (set.length === 0 && unset.length === 0) return null;
  return {
    ...(set.length > 0 && { set: Object.fromEntries(set) }),
    ...(unset.length > 0 && { unset }),
  };
}

export function applyPropertyPatch(before: Properties, { set = {}, unset = [] }: PropertyPatch): Properties {
  const kept = Object.entries(before).filter(([name]) => !unset.includes(name));
  return Object.fromEntries([...kept, ...Object.entries(set)]);
}

/**
 * Rows without numbers that are none, such as the quotient of two zeros: a field goes, a place in a list becomes 0.
 * `dropped` tells where they stood.
 */
export function sanitizeJournalRows<Row extends object>(
  rows: readonly Row[],
): { rows: Row[]; dropped: string[] } {
  const dropped: string[] = [];
  const isBad = (value: unknown) => typeof value === "number" && !Number.isFinite(value);
  const clean = (value: unknown, path: string): unknown => {
    if (typeof value !== "object" || value === null) return value;
    if (Array.isArray(value)) {
      const items = value.map((item, at) => {
        if (!isBad(item)) return clean(item, `${path}[${at}]`);
        dropped.push(`${path}[${at}]`);
        return 0;
      });
      return items.every((item, at) => item === value[at]) ? value : items;
    }
    const fields = Object.entries(value).flatMap(([name, field]) => {
      if (!isBad(field)) return [[name, clean(field, `${path}.${name}`)] as const];
      dropped.push(`${path}.${name}`);
      return [];
    });
    const isSame = fields.every(([name, field]) => field === (value as Properties)[name]);
    return isSame && fields.length === Object.keys(value).length ? value : Object.fromEntries(fields);
  };
  return { rows: rows.map((row, at) => clean(row, `row${at}`) as Row), dropped };
}
