import { copiesOfProject, saveThere } from "@cloud/sync";
import { setProjectThumbnail } from "@document/store/projects";
import {
  type CloudProject,
  deleteCloudProject,
  ensureCloudProject,
  fetchCloudHead,
  finishImportedProject,
  registerCloudProject,
  StudioApiError,
} from "@service/studio";
import { isOutOfSpaceError } from "../../start/disk-space";
import { type BuiltProject, buildDocument, discardProject, TemplateBuildError } from "../build/document";
import type { ImportLibrary } from "../build/media";
import { IMPORT_CONVERTER_VERSION } from "../converter-version";
import {
  encodeSlots,
  type ImportGroupChunk,
  importGroupName,
  lateIdentity,
  latePrefix,
  moreName,
  parseSlots,
} from "../read/identities";
import { noteUnfinished } from "./leftovers";
import type { Member } from "./members";
import type { Outcomes } from "./outcomes";

export type Chunk = ImportGroupChunk<Member>;

/** The project of those templates of a chunk that none has yet. */
interface Target {
  projectId: string;
  sourceKey: string;
  /** How many projects of the chunk there are already. */
  round: number;
  members: { member: Member; slot: number }[];
}

function targetOf(
  chunk: Chunk,
  groupKey: string,
  userId: string,
  cloud: ReadonlyMap<string, CloudProject>,
): Target {
  const members = chunk.members.map((member, at) => ({ member, slot: chunk.slots[at]! }));
  const { projectId, sourceKey } = chunk;
  const main = cloud.get(projectId);
  if (!main) return { projectId, sourceKey, round: 0, members };
  const prefix = latePrefix(sourceKey);
  const later = [...cloud.values()].filter((one) => one.source_project_id?.startsWith(prefix));
  const round = later.length + 1;
  const covered = [main, ...later].map(({ source_mode_key: slots }) => parseSlots(slots));
  const isOpen = ({ slot }: (typeof members)[number]) => !covered.some((slots) => slots!.has(slot));
  // Nobody can tell what a project holds that doesn't say so.
  const open = covered.includes(null) ? [] : members.filter(isOpen);
  if (!open.length) return { projectId, sourceKey, round, members: [] };
  const slots = open.map(({ slot }) => slot);
  const late = lateIdentity(chunk, groupKey, userId, slots);
  return { ...late, round, members: cloud.has(late.projectId) ? [] : open };
}

/** Removes what an import left that was broken off. False when it has become a project meanwhile. */
async function freeUnfinished(projectId: string, ownerId: string): Promise<boolean> {
  const head = await fetchCloudHead(projectId);
  if (!head) return true;
  const since = head.provisional_since;
  return since !== null && deleteCloudProject(projectId, { expectProvisionalSince: since, ownerId });
}

/** Where a project comes from. Later runs read from it which templates it holds. */
type ImportProvenance = Readonly<Record<string, string>>;

function provenanceOf(
  { sourceKey, members }: Target,
  { folderId }: Chunk,
  folderName: string | null,
): ImportProvenance {
  const [oldest] = members.flatMap(({ member }) => member.createdAt ?? []).sort();
  return {
    source_app: "animator",
    source_project_id: sourceKey,
    template_id: "import:group",
    template_family: "group",
    converter_version: IMPORT_CONVERTER_VERSION,
    source_mode_key: encodeSlots(members.map(({ slot }) => slot)),
    ...(oldest && { source_created_at: oldest }),
    ...(folderId && { source_folder_id: folderId }),
    ...(folderName && { source_folder_name: folderName }),
  };
}

export interface ChunkSurroundings {
  userId: string;
  /** The account's projects, and the ids of those that an import has left unfinished. */
  cloud: ReadonlyMap<string, CloudProject>;
  unfinished: ReadonlySet<string>;
  folderName: string | null;
  library: ImportLibrary;
  outcomes: Outcomes;
  signal: AbortSignal;
}

/** Builds what can be built; the templates that can't are told and leave the target. Null when none is left. */
async function buildMembers(
  { projectId, members }: Target,
  { userId, library, outcomes, signal }: ChunkSurroundings,
): Promise<BuiltProject | null> {
  while (members.length) {
    const plans = members.map(({ member }) => member.plan);
    try {
      return await buildDocument(plans, { projectId, userId, library, signal });
    } catch (error) {
      if (signal.aborted || !(error instanceof TemplateBuildError)) throw error;
      // None of the others would fare better, and they belong together.
      if (isOutOfSpaceError(error.cause) || !navigator.onLine) throw error.cause;
      const [failed] = members.splice(error.index, 1);
      outcomes.addAll([failed!.member], { outcome: "failed", error: String(error.cause) });
    }
  }
  return null;
}

/** Makes a project. Until it is finished nobody sees it, here or in the account. False when another device has made it. */
async function publish(
  target: Target,
  name: string,
  chunk: Chunk,
  surroundings: ChunkSurroundings,
): Promise<boolean> {
  const { projectId } = target;
  const { userId, folderName, signal } = surroundings;
  // Before anything is built: the person may have deleted it, and this device may hold work of theirs.
  const { provisional_since: since } = await ensureCloudProject(projectId, name, userId);
  if (!since) return false;
  noteUnfinished(projectId);
  let isFinished = false;
  /** Another device was faster: what the account has is its project. */
  let isTaken = false;
  try {
    const built = await buildMembers(target, surroundings);
    if (!built) return true;
    const provenance = provenanceOf(target, chunk, folderName);
    const made = { name, provisional: true, provenance, assets: built.assets };
    const saved = await saveThere(copiesOfProject(projectId, userId, { signal, made }), true);
    isTaken = saved.kind !== "saved";
    if (isTaken) {
      if ((await fetchCloudHead(projectId))?.provisional_since === null) return false;
      throw new Error("This project changed elsewhere");
    }
    const project = await finishImportedProject(projectId, userId);
    isFinished = true;
    noteUnfinished(null);
    await registerCloudProject(project).catch((error) => console.warn("[velk/import]", error));
    if (built.picture) await setProjectThumbnail(projectId, built.picture).catch(() => {});
    return true;
  } finally {
    if (!isFinished) {
      const condition = { expectProvisionalSince: since, ownerId: userId };
      if (!isTaken) await deleteCloudProject(projectId, condition).catch(() => {});
      await discardProject(projectId).then(
        () => noteUnfinished(null),
        (error) => console.warn("[velk/import] an unfinished project stays for now", error),
      );
    }
  }
}

/**
 * Makes a project of the templates of a chunk that none has yet, and notes what became of each. Answers why it would be
 * no use to go on with others, or null.
 */
export async function importChunk(
  chunk: Chunk,
  groupKey: string,
  surroundings: ChunkSurroundings,
): Promise<string | null> {
  const { userId, cloud, unfinished, folderName, outcomes, signal } = surroundings;
  const target = targetOf(chunk, groupKey, userId, cloud);
  const { projectId, round } = target;
  const left = () => target.members.map(({ member }) => member);
  const open = new Set(left());
  const isKnown = { outcome: "skipped", reason: "already-imported" } as const;
  outcomes.addAll(
    chunk.members.filter((member) => !open.has(member)),
    isKnown,
  );
  if (!open.size) return null;
  const first = importGroupName(chunk, folderName);
  const name = round ? moreName(first, round) : first;
  try {
    const isFree = !unfinished.has(projectId) || (await freeUnfinished(projectId, userId));
    const isMade = isFree && (await publish(target, name, chunk, surroundings));
    if (!isMade) outcomes.addAll(left(), isKnown);
    for (const { sourceId, overridden: easingOverridden } of isMade ? left() : [])
      outcomes.add({ sourceId, outcome: "published", projectId, easingOverridden });
    return null;
  } catch (error) {
    if (signal.aborted) return null;
    if (error instanceof StudioApiError && error.kind === "deleted") {
      outcomes.addAll(left(), { outcome: "skipped", reason: "tombstoned" });
      return null;
    }
    outcomes.addAll(left(), { outcome: "failed", error: String(error) });
    // Whoever works in the page needs what room there is.
    return isOutOfSpaceError(error) ? String(error) : null;
  }
}
