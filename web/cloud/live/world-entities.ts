import { componentNamed, isSameJson, type SharedEntity, shareEntityRow } from "@document/store";
import { type EditorWorld, isLive } from "@document/world/core";
import { serializeEntityRow, storedNames } from "@document/world/rows";

/** These follow from no device's own fonts or files: a difference is a change. */
const ANYWHERE_THE_SAME = new Set<string>(storedNames(({ everywhere }) => everywhere === "same"));

interface OwnReading {
  here: unknown;
  meant: unknown;
}

export type WorldEntities = ReturnType<typeof createWorldEntities>;

/** The entities of an open project under their durable ids, in the form in which all devices know them. */
export function createWorldEntities(world: EditorWorld) {
  /** As they were when last looked at. */
  const eids = new Map<string, number>();
  const ids = new Map<number, string>();
  /** Where the world makes something else of a value than was meant, such as the size of a text in another font. */
  const ownReadings = new Map<string, Map<string, OwnReading>>();

  const idOf = (eid: number) => (isLive(world, eid) ? world.durableIds.get(eid) : undefined);

  /** The living entity of the world with a durable id. */
  function eidOf(id: string): number | undefined {
    const eid = eids.get(id);
    return eid !== undefined && world.durableIds.get(eid) === id && isLive(world, eid) ? eid : undefined;
  }

  /** An entity as it is in the world, and goes to the disk. */
  function readHere(id: string): SharedEntity | null {
    const eid = eidOf(id);
    return eid === undefined ? null : shareEntityRow(serializeEntityRow(world, eid), idOf);
  }

  /** The same, but what only this device makes of a value counts as that value. */
  function read(id: string): SharedEntity | null {
    const entity = readHere(id);
    const own = ownReadings.get(id);
    if (!entity || !own) return entity;
    const properties = { ...entity.properties };
    for (const [name, { here, meant }] of own) {
      if (!isSameJson(properties[name], here)) own.delete(name);
      else if (meant === undefined) delete properties[name];
      else properties[name] = meant;
    }
    return { ...entity, properties };
  }

  return {
    eidOf,
    read,
    readHere,
    /** The number under which an id was known last, also after its entity is gone. */
    eidBefore: (id: string): number | undefined => eids.get(id),
    /** The id under which a number was known last, also after its entity is gone. */
    idBefore: (eid: number): string | undefined => ids.get(eid),
    bind(id: string, eid: number): void {
      ids.set(eid, id);
      eids.set(id, eid);
    },
    /** Remembers what the world has made of an entity that others gave it. */
    noteReading(id: string, { properties: meant }: SharedEntity): void {
      ownReadings.delete(id);
      const here = read(id)?.properties;
      if (!here) return;
      const own = new Map<string, OwnReading>();
      for (const name of new Set([...Object.keys(here), ...Object.keys(meant)])) {
        if (ANYWHERE_THE_SAME.has(componentNamed(name)) || isSameJson(here[name], meant[name])) continue;
        own.set(name, { here: here[name], meant: meant[name] });
      }
      if (own.size > 0) ownReadings.set(id, own);
    },
  };
}
