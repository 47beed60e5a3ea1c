import type { ProjectDocument } from "@document/store";
import type { EntityRow } from "@document/world/rows";
import type { ProjectCopies } from "./copies";

interface Versions {
  base: ProjectDocument;
  theirs: ProjectDocument;
  merged: ProjectDocument;
}

const idsOf = ({ entities }: ProjectDocument) => new Map(entities.map((row) => [row.velkEntityId!, row]));

/** The newest version between two others that still has an entity. */
async function findLastWith(copies: ProjectCopies, id: string, [after, before]: readonly [number, number]) {
  let found: ProjectDocument | null = null;
  for (let [low, high] = [after + 1, before - 1]; low <= high; ) {
    const middle = (low + high) >> 1;
    // Old versions thin out.
    const document = await copies.fetchVersion(middle).catch(() => null);
    if (document && idsOf(document).has(id)) {
      found = document;
      low = middle + 1;
    } else high = middle - 1;
  }
  return found;
}

/**
 * Others may have put something into a group or scene, and somebody deleted it with that afterwards. When the group comes
 * back because this device changed it, all that was last in it belongs to it. Answers the account's document with it, or
 * null when there is nothing more.
 */
export async function withLastContents(
  copies: ProjectCopies,
  { base, theirs, merged }: Versions,
  between: readonly [number, number],
): Promise<ProjectDocument | null> {
  if (between[1] - between[0] < 2) return null;
  const [before, there, result] = [base, theirs, merged].map(idsOf) as [
    Map<string, EntityRow>,
    Map<string, EntityRow>,
    Map<string, EntityRow>,
  ];
  const eidsThere = new Set(theirs.entities.map(({ eid }) => eid));
  const added: EntityRow[] = [];
  const media = new Map(theirs.assets.map((asset) => [asset.record.id, asset]));
  let next = Math.max(0, ...eidsThere) + 1;
  for (const [id, row] of before) {
    if (there.has(id) || !result.has(id) || !("Group" in row || "Scene" in row)) continue;
    const above = base.entities.find(({ eid }) => eid === row.ChildOf)?.velkEntityId;
    // It comes with what it lies in.
    if (above && !there.has(above)) continue;
    const last = await findLastWith(copies, id, between);
    if (!last) continue;
    const top = idsOf(last).get(id)!;
    const inside = new Set([top.eid]);
    const rows = [top];
    for (const parent of rows)
      for (const child of last.entities) {
        if (child.ChildOf !== parent.eid || inside.has(child.eid)) continue;
        inside.add(child.eid);
        rows.push(child);
      }
    // Its layers live on without it: it was ungrouped.
    if (rows.some(({ velkEntityId }) => there.has(velkEntityId!))) continue;
    let texts = JSON.stringify(rows);
    // Programs first: they name pictures.
    for (const isProgram of [true, false]) {
      for (const asset of last.assets) {
        const { id, type } = asset.record;
        if ((type === "SCRIPT") !== isProgram || media.has(id) || !texts.includes(id)) continue;
        media.set(id, asset);
        texts += asset.inline?.text ?? "";
      }
    }
    const eids = new Map(rows.map(({ eid }) => [eid, next++]));
    const home = last.entities.find(({ eid }) => eid === top.ChildOf)?.velkEntityId ?? "";
    for (const { ChildOf: parent, AdjustTargets, ...fields } of rows) {
      const eid = eids.get(fields.eid)!;
      const to = fields.eid === top.eid ? there.get(home)?.eid : eids.get(parent!);
      const targets = (AdjustTargets as { eids?: number[] } | undefined)?.eids;
      added.push({
        ...fields,
        id: String(eid),
        eid,
        ...(to !== undefined && { ChildOf: to }),
        ...(targets && { AdjustTargets: { eids: targets.flatMap((target) => eids.get(target) ?? []) } }),
      });
    }
  }
  if (added.length === 0) return null;
  return { ...theirs, entities: [...theirs.entities, ...added], assets: [...media.values()] };
}
