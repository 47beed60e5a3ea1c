import { copiesOfProject, saveThere } from "@cloud/sync";
import { currentUser } from "@engine/cloud";
import {
  type CloudProject,
  deleteCloudProject,
  ensureCloudProject,
  fetchCloudHead,
  finishImportedProject,
  listCloudProjects,
  registerCloudProject,
  StudioApiError,
} from "@engine/cloud/studio";
import { setProjectThumbnail } from "@engine/store/projects";
import { isOutOfSpaceError } from "../../start/disk-space";
import { type BuiltProject, buildDocument, discardProject, TemplateBuildError } from "../build/document";
import type { ImportLibrary } from "../build/media";
import { IMPORT_CONVERTER_VERSION } from "../converter-version";
import { checkImportPlan } from "../read/gate";
import {
  encodeSlots,
  folderKeyOf,
  groupImportChunks,
  type ImportGroupChunk,
  importGroupName,
  lateIdentity,
  latePrefix,
  moreName,
  parseSlots,
  projectIdForSource,
} from "../read/identities";
import { applyBezierOverride } from "../read/mode-curve";
import type { V1ImportPlan, V1TemplateRow } from "../read/record";
import { readV1TemplateRow } from "../read/row";
import { noteUnfinished } from "./leftovers";
import { countMissingMedia, readLibrary, trimPlanToLibrary } from "./library";
import { fetchV1Template, listV1Folders, listV1Templates } from "./saved-templates";

export type ImportOutcome = { sourceId: string } & (
  | { outcome: "published"; projectId: string; easingOverridden: boolean }
  | { outcome: "deferred"; reasons: readonly string[] }
  | { outcome: "skipped"; reason: "vanished" | "already-imported" | "tombstoned" }
  | { outcome: "failed"; error: string }
);

export interface ImportRunSummary {
  total: number;
  published: number;
  deferred: number;
  skipped: number;
  failed: number;
  /** Not all templates were listed. */
  truncated: boolean;
  outcomes: readonly ImportOutcome[];
}

/** A template that can be built. */
interface Member {
  sourceId: string;
  plan: V1ImportPlan;
  overridden: boolean;
  createdAt: string | null;
}

type Chunk = ImportGroupChunk<Member>;

/** Where the templates of a chunk go that no project has yet. */
interface Target {
  projectId: string;
  sourceKey: string;
  /** How many projects of the chunk there are already. */
  round: number;
  members: { member: Member; slot: number }[];
}

/** Asked once, and only when it is needed. */
function once<T>(ask: () => Promise<T>): () => Promise<T> {
  let asked: Promise<T> | undefined;
  return () => (asked ??= ask());
}

/** Turns all that the person saved in the first generation into projects, twenty templates each. */
export async function runV1TemplateImport({ signal }: { signal: AbortSignal }): Promise<ImportRunSummary> {
  const outcomes: ImportOutcome[] = [];
  const { ids, truncated, bezPerMode } = await listV1Templates();
  const summarize = (): ImportRunSummary => {
    const count = (kind: ImportOutcome["outcome"]) =>
      outcomes.filter(({ outcome }) => outcome === kind).length;
    return {
      total: ids.length,
      published: count("published"),
      deferred: count("deferred"),
      skipped: count("skipped"),
      failed: count("failed"),
      truncated,
      outcomes,
    };
  };
  if (!ids.length) return summarize();
  const userId = currentUser()?.id;
  if (!userId) throw new Error("no signed-in user to import for");
  const listed = await listCloudProjects(signal, { provisional: true });
  const cloud = new Map(listed.filter((one) => !one.provisional_since).map((one) => [one.id, one]));
  const unfinished = new Set(listed.filter((one) => one.provisional_since).map(({ id }) => id));
  const library = once(() => readLibrary());
  const folders = once(() => listV1Folders().catch((): ReadonlyMap<string, string> => new Map()));

  /** Reads a row into what can be built, or tells why it isn't. */
  async function readMember(row: V1TemplateRow): Promise<Member | ImportOutcome> {
    const { id: sourceId } = row;
    if (cloud.has(projectIdForSource(sourceId)))
      return { sourceId, outcome: "skipped", reason: "already-imported" };
    const { plan, overridden } = applyBezierOverride(readV1TemplateRow(row), bezPerMode);
    const gate = checkImportPlan(plan);
    if (!gate.eligible) return { sourceId, outcome: "deferred", reasons: gate.reasons };
    const present = trimPlanToLibrary(plan, await library());
    const missing = countMissingMedia(present, await library());
    if (missing) return { sourceId, outcome: "deferred", reasons: [`missing-media:${missing}`] };
    return { sourceId, plan: present, overridden, createdAt: row.created_at ?? null };
  }

  const groups = new Map<string, { eligible: Member | null }[]>();
  let unreadable = 0;
  for (const id of ids) {
    if (signal.aborted) return summarize();
    let entry: { eligible: Member | null } | undefined;
    try {
      const row = await fetchV1Template(id);
      if (!row) {
        outcomes.push({ sourceId: id, outcome: "skipped", reason: "vanished" });
        continue;
      }
      // It keeps its place, whatever becomes of it.
      entry = { eligible: null };
      const key = folderKeyOf(row.settings);
      groups.set(key, [...(groups.get(key) ?? []), entry]);
      const read = await readMember(row);
      if ("outcome" in read) outcomes.push(read);
      else entry.eligible = read;
    } catch (error) {
      if (signal.aborted) return summarize();
      if (!entry) unreadable++;
      outcomes.push({ sourceId: id, outcome: "failed", error: String(error) });
    }
  }
  if (signal.aborted) return summarize();
  const fail = (members: readonly Member[], error: string) =>
    outcomes.push(...members.map(({ sourceId }) => ({ sourceId, outcome: "failed" as const, error })));
  const skip = (members: readonly Member[], reason: "already-imported" | "tombstoned") =>
    outcomes.push(...members.map(({ sourceId }) => ({ sourceId, outcome: "skipped" as const, reason })));
  const chunks = [...groups].flatMap(([key, entries]) =>
    groupImportChunks(key, entries, userId).map((chunk) => ({ key, chunk })),
  );
  if (unreadable) {
    const error = `${unreadable} saved template(s) could not be read; the whole import retries later`;
    for (const { chunk } of chunks) fail(chunk.members, error);
    return summarize();
  }

  let fullDisk: string | null = null;
  for (const { key, chunk } of chunks) {
    if (signal.aborted) return summarize();
    if (!chunk.members.length) continue;
    // Whoever works in the page needs what room there is.
    if (fullDisk) {
      fail(chunk.members, fullDisk);
      continue;
    }
    const target = targetOf(chunk, key, userId, cloud);
    const open = new Set(target.members.map(({ member }) => member));
    skip(
      chunk.members.filter((member) => !open.has(member)),
      "already-imported",
    );
    if (!open.size) continue;
    const left = () => target.members.map(({ member }) => member);
    try {
      if (unfinished.has(target.projectId) && !(await freeUnfinished(target.projectId, userId))) {
        skip(left(), "already-imported");
        continue;
      }
      const folder = chunk.folderId === null ? null : (await folders()).get(chunk.folderId);
      const first = importGroupName(chunk, folder);
      const name = target.round ? moreName(first, target.round) : first;
      await importChunk(
        target,
        { chunk, name, folder: folder ?? null, userId, library: await library(), signal },
        fail,
      );
      for (const { sourceId, overridden } of left()) {
        const { projectId } = target;
        outcomes.push({ sourceId, outcome: "published", projectId, easingOverridden: overridden });
      }
    } catch (error) {
      if (signal.aborted) return summarize();
      if (error instanceof StudioApiError && error.kind === "deleted") skip(left(), "tombstoned");
      else fail(left(), String(error));
      if (isOutOfSpaceError(error)) fullDisk = String(error);
    }
  }
  return summarize();
}

/** Leaves out the templates of a chunk that earlier runs have made projects of. */
function targetOf(
  chunk: Chunk,
  groupKey: string,
  userId: string,
  cloud: ReadonlyMap<string, CloudProject>,
): Target {
  const members = chunk.members.map((member, at) => ({ member, slot: chunk.slots[at]! }));
  const main = cloud.get(chunk.projectId);
  const { projectId, sourceKey } = chunk;
  if (!main) return { projectId, sourceKey, round: 0, members };
  const prefix = latePrefix(sourceKey);
  const later = [...cloud.values()].filter((one) => one.source_project_id?.startsWith(prefix));
  const covered = [main, ...later].map(({ source_mode_key: slots }) => parseSlots(slots));
  // Nobody can tell what such a project holds.
  const open = covered.includes(null)
    ? []
    : members.filter(({ slot }) => !covered.some((slots) => slots!.has(slot)));
  if (!open.length) return { projectId, sourceKey, round: 0, members: [] };
  const late = lateIdentity(
    chunk,
    groupKey,
    userId,
    open.map(({ slot }) => slot),
  );
  return { ...late, round: later.length + 1, members: cloud.has(late.projectId) ? [] : open };
}

/** Removes what an import left that was broken off. False when it has become a project meanwhile. */
async function freeUnfinished(projectId: string, ownerId: string): Promise<boolean> {
  const head = await fetchCloudHead(projectId);
  if (!head) return true;
  const since = head.provisional_since;
  return since !== null && deleteCloudProject(projectId, { expectProvisionalSince: since, ownerId });
}

interface Surroundings {
  chunk: Chunk;
  name: string;
  folder: string | null;
  userId: string;
  library: ImportLibrary;
  signal: AbortSignal;
}

/** Builds what can be built; the templates that can't are told and leave the target. Null when none is left. */
async function buildMembers(
  target: Target,
  { userId, library, signal }: Surroundings,
  fail: (members: readonly Member[], error: string) => void,
): Promise<BuiltProject | null> {
  const { projectId } = target;
  while (target.members.length) {
    const plans = target.members.map(({ member }) => member.plan);
    try {
      return await buildDocument(plans, { projectId, userId, library, signal });
    } catch (error) {
      if (signal.aborted || !(error instanceof TemplateBuildError)) throw error;
      // None of the others would fare better, and they belong together.
      if (isOutOfSpaceError(error.cause) || !navigator.onLine) throw error.cause;
      const [failed] = target.members.splice(error.index, 1);
      fail([failed!.member], String(error.cause));
    }
  }
  return null;
}

/** Where a project comes from. Later runs read from it which templates it holds. */
type ImportProvenance = Readonly<Record<string, string>>;

function provenanceOf({ sourceKey, members }: Target, { chunk, folder }: Surroundings): ImportProvenance {
  const [oldest] = members.flatMap(({ member }) => member.createdAt ?? []).sort();
  return {
    source_app: "animator",
    source_project_id: sourceKey,
    template_id: "import:group",
    template_family: "group",
    converter_version: IMPORT_CONVERTER_VERSION,
    source_mode_key: encodeSlots(members.map(({ slot }) => slot)),
    ...(oldest && { source_created_at: oldest }),
    ...(chunk.folderId && { source_folder_id: chunk.folderId }),
    ...(folder && { source_folder_name: folder }),
  };
}

/** Makes a project of a chunk's templates. Until it is finished nobody sees it, here or in the account. */
async function importChunk(
  target: Target,
  surroundings: Surroundings,
  fail: (members: readonly Member[], error: string) => void,
): Promise<void> {
  const { projectId } = target;
  const { name, userId, signal } = surroundings;
  // Before anything is built: the person may have deleted it, and another device may hold their work.
  const { provisional_since: since } = await ensureCloudProject(projectId, name, userId);
  noteUnfinished(projectId);
  let isFinished = false;
  try {
    const built = await buildMembers(target, surroundings, fail);
    if (!built) return;
    const provenance = provenanceOf(target, surroundings);
    const made = { name, provisional: true, provenance, assets: built.assets };
    const saved = await saveThere(copiesOfProject(projectId, userId, signal, made), true);
    if (saved.kind !== "saved") throw new Error("This project changed elsewhere");
    const project = await finishImportedProject(projectId, userId);
    isFinished = true;
    await registerCloudProject(project).catch((error) => console.warn("[velk/import]", error));
    if (built.picture) await setProjectThumbnail(projectId, built.picture).catch(() => {});
  } finally {
    if (!isFinished) {
      await discardProject(projectId).catch((error) =>
        console.warn("[velk/import] an unfinished project stays on this device for now", error),
      );
      if (since)
        await deleteCloudProject(projectId, { expectProvisionalSince: since, ownerId: userId }).catch(
          () => {},
        );
    }
    noteUnfinished(null);
  }
}
