/*
 * Reads the saved templates one after another and groups them by folder, so that projects can be
 * built from each folder's rows in order. A fetched row first gets a place in its folder's group
 * and is then read into a member. A template that yields no member is told to the shared outcomes
 * instead.
 */
import type { CloudProject } from "@service/studio";
import type { ImportLibrary } from "../build/media";
import { checkImportPlan } from "../read/gate";
import { folderKeyOf, projectIdForSource } from "../read/identities";
import { applyBezierOverride } from "../read/mode-curve";
import type { V1ImportPlan, V1TemplateRow } from "../read/record";
import { readV1TemplateRow } from "../read/row";
import { countMissingMedia, trimPlanToLibrary } from "./library";
import type { ImportOutcome, Outcomes } from "./outcomes";
import { fetchV1Template, type SavedTemplates } from "./saved-templates";

/** A template that can be built. */
export interface Member {
  sourceId: string;
  plan: V1ImportPlan;
  overridden: boolean;
  createdAt: string | null;
}

/** The rows of each folder, in their order. Those that can't be built yet keep their places. */
export type Groups = ReadonlyMap<string, readonly { eligible: Member | null }[]>;

interface Surroundings {
  cloud: ReadonlyMap<string, CloudProject>;
  /**
   * Called only for rows that pass the gate, so a run that has none of them needn't list the
   * library here.
   */
  library: () => Promise<ImportLibrary>;
  outcomes: Outcomes;
  signal: AbortSignal;
}

/** Reads a row into what can be built, or tells why it isn't. */
async function readMember(
  row: V1TemplateRow,
  curves: SavedTemplates["bezPerMode"],
  { cloud, library }: Surroundings,
): Promise<Member | ImportOutcome> {
  const { id: sourceId } = row;
  // `run.ts` leaves provisional projects out of `cloud`, so one that is only half built doesn't
  // count as imported.
  if (cloud.has(projectIdForSource(sourceId)))
    return { sourceId, outcome: "skipped", reason: "already-imported" };
  const { plan, overridden } = applyBezierOverride(readV1TemplateRow(row), curves);
  const gate = checkImportPlan(plan);
  if (!gate.eligible) return { sourceId, outcome: "deferred", reasons: gate.reasons };
  const present = trimPlanToLibrary(plan, await library());
  // Trimming keeps a reel's cards even when their files are gone, so they can still be counted
  // here: two such active cards give `missing-media:2`.
  const missing = countMissingMedia(present, await library());
  if (missing) return { sourceId, outcome: "deferred", reasons: [`missing-media:${missing}`] };
  return { sourceId, plan: present, overridden, createdAt: row.created_at ?? null };
}

/** Reads all rows. `unreadable` counts those of which nobody knows where they belong. */
export async function readMembers(
  { ids, bezPerMode }: SavedTemplates,
  surroundings: Surroundings,
): Promise<{ groups: Groups; unreadable: number }> {
  const { outcomes, signal } = surroundings;
  const groups = new Map<string, { eligible: Member | null }[]>();
  let unreadable = 0;
  for (const id of ids) {
    if (signal.aborted) break;
    let entry: { eligible: Member | null } | undefined;
    try {
      const row = await fetchV1Template(id);
      if (!row) {
        outcomes.add({ sourceId: id, outcome: "skipped", reason: "vanished" });
        continue;
      }
      // The place is taken before the row is read. If reading defers or throws, the entry stays
      // null, and the templates after it don't move up.
      entry = { eligible: null };
      const key = folderKeyOf(row.settings);
      const group = groups.get(key);
      if (group) group.push(entry);
      else groups.set(key, [entry]);
      const read = await readMember(row, bezPerMode, surroundings);
      if ("outcome" in read) outcomes.add(read);
      else entry.eligible = read;
    } catch (error) {
      if (signal.aborted) break;
      // Without an entry the fetch itself failed, so the folder is unknown, and `run.ts` then
      // builds nothing at all.
      if (!entry) unreadable++;
      outcomes.add({ sourceId: id, outcome: "failed", error: String(error) });
    }
  }
  return { groups, unreadable };
}
