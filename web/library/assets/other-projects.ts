import { recordingCompanions } from "@document/sources";
import {
  type DocumentAsset,
  type ProjectDocument,
  parseProjectDocument,
  snapshotProjectDocument,
} from "@document/store";
import {
  type CloudProject,
  decodeDocumentBody,
  encodeDocumentBody,
  fetchCloudHead,
  fetchVersionBody,
  StudioApiError,
  saveCloudProject,
} from "@service/studio";

// The media of projects that are not open, as the account has these saved. A file goes by its place in the cloud:
// several assets may share one.

export interface SavedProjectDocument {
  project: CloudProject;
  document: ProjectDocument;
}

/** A large project takes a while; a service that says nothing is not waited for. */
const ANSWER_MS = 60_000;

/** Null for a project that was never saved. */
async function readOtherProjectDocument(projectId: string): Promise<SavedProjectDocument | null> {
  const signal = AbortSignal.timeout(ANSWER_MS);
  const project = await fetchCloudHead(projectId, signal);
  if (!project) throw new Error("This project is no longer in your account.");
  if (project.version <= 0 || project.doc_bytes === null) return null;
  const body = await fetchVersionBody(projectId, project.version, signal);
  const document = await parseProjectDocument(await decodeDocumentBody(body));
  if (document.projectId !== projectId) throw new Error("The project document did not match this project.");
  if ((document.format as number) > 1) {
    throw new Error(
      "This project was saved by a newer Velk. Update Velk, or open the project to change its media there.",
    );
  }
  return { project, document };
}

/**
 * Saves the project with what `change` makes of it; null from there leaves it as it is. When somebody else saves it
 * meanwhile, the change is made once more, in theirs.
 */
async function changeOtherProject(
  projectId: string,
  change: (document: ProjectDocument) => ProjectDocument | null,
): Promise<SavedProjectDocument | null> {
  for (let isLast = false; ; isLast = true) {
    const saved = await readOtherProjectDocument(projectId);
    const document = saved && change(saved.document);
    if (!document) return null;
    const { json, sha256 } = await snapshotProjectDocument(document);
    const body = await encodeDocumentBody(json);
    const baseVersion = saved.project.version;
    try {
      const signal = AbortSignal.timeout(ANSWER_MS);
      const save = { id: projectId, baseVersion, sha256, name: "", body, isDeviceCopy: false, signal };
      return { project: (await saveCloudProject(save)).project, document };
    } catch (error) {
      if (!(error instanceof StudioApiError && error.kind === "conflict")) throw error;
      if (isLast) throw new Error("That project kept changing while this was saved. Try again in a moment.");
    }
  }
}

/** Whether a project's layers or templates use an asset. Rejects when that can't be told for certain. */
export function buildCanvasUseCheck({
  entities,
  assets,
}: Pick<ProjectDocument, "entities" | "assets">): (assetId: string) => boolean {
  const named = new Set<unknown>();
  const note = (value: unknown): void => {
    if (typeof value === "object" && value !== null) Object.values(value).forEach(note);
    else named.add(value);
  };
  const programs = new Map(assets.map(({ record, inline }) => [record.id, inline?.text]));
  for (const { id: _id, velkEntityId: _velkEntityId, Name: _name, ...fields } of entities) {
    note(fields);
    const program = (fields.MountScript as { scriptAssetId?: string } | undefined)?.scriptAssetId;
    if (program && !programs.get(program)) {
      throw new Error(
        "A template in that project has an unreadable program, so it can’t be told which files it uses. Open the project to delete there.",
      );
    }
  }
  return (assetId) => named.has(assetId) || [...programs.values()].some((text) => text?.includes(assetId));
}

export interface CrossProjectDeletePlan {
  removed: { path: string; name: string }[];
  /** What stays, because the project uses it. */
  inUse: { path: string; name: string }[];
  /** The assets that go. */
  assetIds: ReadonlySet<string>;
}

const pathOf = ({ remote }: DocumentAsset): string => remote?.key ?? "";

/** What deleting files from a project would do. With a recorded screen goes the film of the camera beside it. */
export function planOtherProjectDelete(
  document: Pick<ProjectDocument, "entities" | "assets">,
  paths: ReadonlySet<string>,
): CrossProjectDeletePlan {
  const { assets } = document;
  const isUsed = buildCanvasUseCheck(document);
  const assetIds = new Set<string>();
  const removed = new Map<string, string>();
  const inUse: CrossProjectDeletePlan["inUse"] = [];
  const areUsed = (sharing: readonly DocumentAsset[]) => sharing.some(({ record }) => isUsed(record.id));
  const remove = (path: string, sharing: readonly DocumentAsset[]) => {
    for (const { record } of sharing) assetIds.add(record.id);
    if (path) removed.set(path, sharing[0]!.record.name);
  };
  for (const path of paths) {
    const sharing = assets.filter((asset) => pathOf(asset) === path);
    if (sharing.length === 0) continue;
    if (areUsed(sharing)) inUse.push({ path, name: sharing[0]!.record.name });
    else remove(path, sharing);
  }
  const cameras = recordingCompanions(assets.map(({ record }) => record));
  for (const id of [...assetIds]) {
    const film = assets.find(({ record }) => record.id === cameras.get(id)?.id);
    if (!film || assetIds.has(film.record.id)) continue;
    const path = pathOf(film);
    const sharing = path ? assets.filter((asset) => pathOf(asset) === path) : [film];
    if (!areUsed(sharing)) remove(path, sharing);
  }
  return { removed: [...removed].map(([path, name]) => ({ path, name })), inUse, assetIds };
}

const NOTHING: CrossProjectDeletePlan = { removed: [], inUse: [], assetIds: new Set() };

export async function previewOtherProjectDelete(
  projectId: string,
  paths: ReadonlySet<string>,
): Promise<CrossProjectDeletePlan> {
  const saved = await readOtherProjectDocument(projectId);
  return saved ? planOtherProjectDelete(saved.document, paths) : NOTHING;
}

export async function deleteFromOtherProject(
  projectId: string,
  paths: ReadonlySet<string>,
): Promise<CrossProjectDeletePlan & { saved: SavedProjectDocument | null }> {
  let plan = NOTHING;
  const saved = await changeOtherProject(projectId, (document) => {
    plan = planOtherProjectDelete(document, paths);
    const { assetIds } = plan;
    if (assetIds.size === 0) return null;
    return { ...document, assets: document.assets.filter(({ record }) => !assetIds.has(record.id)) };
  });
  return { ...plan, saved };
}

export const renameInOtherProject = (
  projectId: string,
  path: string,
  name: string,
): Promise<SavedProjectDocument | null> =>
  changeOtherProject(projectId, (document) => {
    const isMeant = (asset: DocumentAsset) => pathOf(asset) === path;
    if (!document.assets.some((asset) => isMeant(asset) && asset.record.name !== name)) return null;
    const assets = document.assets.map((asset) =>
      isMeant(asset) ? { ...asset, record: { ...asset.record, name } } : asset,
    );
    return { ...document, assets };
  });

/** Puts folders into the given order; others keep theirs. */
export const reorderOtherProjectFolders = (
  projectId: string,
  orderedFolderIds: readonly string[],
): Promise<SavedProjectDocument | null> =>
  changeOtherProject(projectId, (document) => ({
    ...document,
    folders: document.folders.map((folder) => {
      const velkOrder = orderedFolderIds.indexOf(folder.id);
      return velkOrder < 0 ? folder : { ...folder, velkOrder };
    }),
  }));
