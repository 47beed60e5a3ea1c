import { isRecord } from "@contracts/values";
import { type EntityRow, STORED_COMPONENTS, withTodaysTemplate } from "@document/world/rows";
import { canonicalProperties, type Properties, sanitizeJournalRows } from "./canonical";

// An entity has two forms:
//
//   EntityRow     on a disk and in a saved version: whole components, under the numbers of one device
//   SharedEntity  in a room, in the journal and where copies are merged (here): settings that people change one by one stand
//                 apart, since each edit names what it sets, and nothing tells how somebody's own timeline looks

/** An entity as all devices know it: others are named by their durable ids. */
export interface SharedEntity {
  readonly parentId: string | null;
  readonly properties: Properties;
}

/** What an adjustment aims at, by durable ids. Those that aren't known are left out. */
export const nameTargets = (targets: unknown, idOf: (eid: number) => string | undefined) => ({
  ids: ((targets as { eids?: number[] }).eids ?? []).flatMap((eid) => idOf(eid) ?? []),
});
/** The same as it stands in a row. */
export const numberTargets = (targets: unknown, eidOf: (id: string) => number | undefined) => ({
  eids: ((targets as { ids?: string[] }).ids ?? []).flatMap((id) => eidOf(id) ?? []),
});

// Some components hold settings by their names. Between devices each of them is a property of its own, so that of two
// people who change different ones at the same moment both keep their change. Properties are named in letters and digits.

const NAME_MAX = 64;
/** Ends the component's name, and begins a character that names can't hold. */
const MARK = "0";

const encode = (key: string) =>
  key.replace(/[^A-Za-z1-9]/g, (letter) => MARK + letter.charCodeAt(0).toString(16).padStart(4, "0"));
const decode = (text: string) =>
  text.replace(/0([\da-f]{4})/g, (_, code) => String.fromCharCode(Number.parseInt(code, 16)));

const fieldsApart = new Map<string, string>(
  STORED_COMPONENTS.flatMap(({ name, apart }) => (apart ? [[name, apart] as const] : [])),
);

/** The component to which what travels under a name belongs. */
export const componentNamed = (property: string): string => property.split(MARK, 1)[0]!;

/** Stored components as they travel. */
function takeApart<Row extends Properties>(row: Row): Row {
  const apart: Record<string, unknown> = { ...row };
  for (const [name, field] of fieldsApart) {
    const component = row[name];
    const settings = isRecord(component) ? component[field] : undefined;
    if (!isRecord(settings)) continue;
    const rest: Record<string, unknown> = {};
    for (const [key, value] of Object.entries(settings)) {
      const property = name + MARK + encode(key);
      if (property.length > NAME_MAX) rest[key] = value;
      else apart[property] = value;
    }
    apart[name] = { ...(component as object), [field]: rest };
  }
  return apart as Row;
}

/** What travelled as stored components. */
function putTogether(properties: Properties): Properties {
  const whole: Record<string, unknown> = { ...properties };
  for (const property of Object.keys(properties)) {
    const name = componentNamed(property);
    const field = name === property ? undefined : fieldsApart.get(name);
    if (field === undefined) continue;
    delete whole[property];
    const component = whole[name];
    // Somebody took the component away while another person changed this.
    if (!isRecord(component)) continue;
    const key = decode(property.slice(name.length + MARK.length));
    whole[name] = { ...component, [field]: { ...(component[field] as object), [key]: properties[property] } };
  }
  return whole;
}

/** What is stored of an entity, without what counts on this device alone. `idOf` gives durable ids. */
export function shareEntityRow(row: EntityRow, idOf: (eid: number) => string | undefined): SharedEntity {
  const parentId = (row.ChildOf !== undefined && idOf(row.ChildOf)) || null;
  const { AdjustTargets } = row;
  const today = withTodaysTemplate(row);
  const travelling = takeApart(
    AdjustTargets ? { ...today, AdjustTargets: nameTargets(AdjustTargets, idOf) } : today,
  );
  try {
    return { parentId, properties: canonicalProperties(travelling) };
  } catch {
    const { rows, dropped } = sanitizeJournalRows([travelling]);
    console.warn("[velk/collaboration] journal skipped non-finite values", dropped.slice(0, 5));
    return { parentId, properties: canonicalProperties(rows[0]!) };
  }
}

/**
 * All entities of a project in that form, by their durable ids. Versions that were read one after another have most rows in
 * common: `known` passes on what was made of these.
 */
export function shareEntityRows(
  rows: readonly EntityRow[],
  known = new Map<EntityRow, SharedEntity>(),
): Map<string, SharedEntity> {
  const ids = new Map(rows.map(({ eid, velkEntityId }) => [eid, velkEntityId]));
  const idOf = (eid: number) => ids.get(eid);
  const parentOf = ({ ChildOf }: EntityRow) => (ChildOf !== undefined && idOf(ChildOf)) || null;
  const share = (row: EntityRow) => {
    const before = row.AdjustTargets ? undefined : known.get(row);
    if (before && before.parentId === parentOf(row)) return before;
    const entity = shareEntityRow(row, idOf);
    known.set(row, entity);
    return entity;
  };
  return new Map(rows.map((row) => [row.velkEntityId!, share(row)]));
}

/** The row of a shared entity under this device's numbers. */
export function localEntityRow(
  id: string,
  { parentId, properties }: SharedEntity,
  eidOf: (id: string) => number | undefined,
): EntityRow {
  const eid = eidOf(id)!;
  const row: EntityRow = { id: String(eid), eid, ...putTogether(properties), velkEntityId: id };
  const parent = parentId === null ? undefined : eidOf(parentId);
  if (parent !== undefined) row.ChildOf = parent;
  if (row.AdjustTargets) row.AdjustTargets = numberTargets(row.AdjustTargets, eidOf);
  return row;
}

/** The rows of a whole project, under numbers that count among them alone. */
export function localEntityRows(entities: ReadonlyMap<string, SharedEntity>): EntityRow[] {
  const eids = new Map([...entities.keys()].sort().map((id, at) => [id, at + 1]));
  return Array.from(entities, ([id, entity]) => localEntityRow(id, entity, (of) => eids.get(of)));
}
