import type { LiveEditOp } from "@contracts/live-room";
import { isSameJson, type JournalCheckpoint, type SharedEntity } from "@document/store";
import { keepLook, type Media } from "./settle";

/**
 * What gives layers the look and the time that they had in groups which somebody has deleted. The page whose edit freed them
 * works that out, and the others take it as any edit. Where nothing comes from it, they work it out themselves.
 */
export function findFreedLooks(
  media: Media,
  document: JournalCheckpoint,
  ids: Iterable<string>,
): LiveEditOp[] {
  return [...ids].flatMap((id) => {
    const now = document.records.get(id);
    const { inside, outside } = document.freed.get(id) ?? {};
    const lost = inside && findLostGroups(document, inside);
    // Somebody has worked on it since.
    if (!now || !lost || !isSameJson(now, outside)) return [];
    const entities = new Map([...lost.entities, [id, inside] as const]);
    const visit = (parent: string) => {
      for (const part of document.children.get(parent) ?? []) {
        entities.set(part, document.records.get(part)!);
        visit(part);
      }
    };
    visit(id);
    const looks = new Map([...entities].filter(([one]) => document.records.has(one)));
    keepLook(looks, { id, group: lost.top, from: entities }, media);
    const { properties } = looks.get(id)!;
    const before = inside.properties;
    const isOther = (name: string) =>
      !isSameJson(before[name], properties[name]) && !isSameJson(now.properties[name], properties[name]);
    const changed = [...new Set([...Object.keys(before), ...Object.keys(properties)])].filter(isOther);
    if (changed.length === 0) return [];
    const s = Object.fromEntries(
      changed.filter((name) => name in properties).map((name) => [name, properties[name]]),
    );
    return { k: "put", e: id, s, u: changed.filter((name) => !(name in properties)), f: 1 } as const;
  });
}

/** The deleted groups that a layer lay in, with all that was deleted with them; null when it lay in something else, too. */
function findLostGroups({ records, tombstones, goneWith }: JournalCheckpoint, { parentId }: SharedEntity) {
  const entities = new Map<string, SharedEntity>();
  let top: string | null = null;
  for (let at = parentId; at !== null && !records.has(at); ) {
    const group = tombstones.get(at);
    if (!group || !("Group" in group.properties)) return null;
    for (const [id, entity] of goneWith.get(at) ?? [[at, group]]) entities.set(id, entity);
    top = at;
    at = group.parentId;
  }
  return top === null ? null : { top, entities };
}
