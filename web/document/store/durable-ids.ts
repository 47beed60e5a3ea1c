import { deriveDurableEntityId, isDurableEntityId } from "@document/world/core";
import type { EntityRow } from "@document/world/rows";

/**
 * The durable id of each row by its entity id. Rows from before durable ids get the one that every device derives
 * for them. Where rows have one id, the first keeps it: elsewhere they could not be told apart.
 */
export async function durableIdsOf(
  projectId: string,
  rows: readonly EntityRow[],
): Promise<Map<number, string>> {
  const ids = new Map<number, string>();
  const taken = new Set<string>();
  const take = (eid: number, id: string) => {
    ids.set(eid, id);
    taken.add(id);
  };
  for (const { eid, velkEntityId: id } of rows) if (isDurableEntityId(id) && !taken.has(id)) take(eid, id);
  for (const { eid } of rows) {
    if (ids.has(eid)) continue;
    const id = await deriveDurableEntityId(projectId, eid);
    take(eid, taken.has(id) ? await deriveDurableEntityId(`${projectId}/again`, eid) : id);
  }
  return ids;
}
