import {
  type DocumentAsset,
  exportProjectDocument,
  listMediaOfProject,
  listRemoteMappings,
  openProjectDatabase,
  type ProjectDocument,
  projectTabLock,
  readRows,
  whenLetGo,
  writeTogether,
} from "@engine/store";

// The media of projects on this device that are not open. A file goes by its place in the cloud, or by its asset's id
// when it was never uploaded: several assets may share one file.

const fileOf = ({ remote, record }: DocumentAsset): string => remote?.key ?? record.id;

async function readOtherProjectDocument(projectId: string): Promise<ProjectDocument> {
  const { lostKeys } = await readRows(await openProjectDatabase(projectId), "entities");
  if (lostKeys.length > 0) {
    throw new Error("Some layers of that project can’t be read. Open the project to change its media there.");
  }
  const [assets, remotes] = await Promise.all([listMediaOfProject(projectId), listRemoteMappings(projectId)]);
  return (await exportProjectDocument({ projectId, assets: [...assets.values()], remotes })).document;
}

/** Rejects while a tab has the project open: it would not see the change, and write over it. */
async function whileClosed<T>(projectId: string, work: () => Promise<T>): Promise<T> {
  await whenLetGo(projectId);
  return navigator.locks.request(projectTabLock(projectId), { ifAvailable: true }, (lock) => {
    if (!lock) throw new Error("This project is open in another tab. Change its media there.");
    return work();
  });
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
}

/** What deleting files from a project would do. */
export function planOtherProjectDelete(
  document: Pick<ProjectDocument, "entities" | "assets">,
  paths: ReadonlySet<string>,
): CrossProjectDeletePlan {
  const isUsed = buildCanvasUseCheck(document);
  const plan: CrossProjectDeletePlan = { removed: [], inUse: [] };
  for (const path of new Set(document.assets.map(fileOf))) {
    if (!paths.has(path)) continue;
    const sharing = document.assets.filter((asset) => fileOf(asset) === path);
    const list = sharing.some(({ record }) => isUsed(record.id)) ? plan.inUse : plan.removed;
    list.push({ path, name: sharing[0]!.record.name });
  }
  return plan;
}

export const previewOtherProjectDelete = async (projectId: string, paths: ReadonlySet<string>) =>
  planOtherProjectDelete(await readOtherProjectDocument(projectId), paths);

export const deleteFromOtherProject = (
  projectId: string,
  paths: ReadonlySet<string>,
): Promise<CrossProjectDeletePlan> =>
  whileClosed(projectId, async () => {
    const document = await readOtherProjectDocument(projectId);
    const plan = planOtherProjectDelete(document, paths);
    const removed = new Set(plan.removed.map(({ path }) => path));
    await writeTogether(await openProjectDatabase(projectId), ["assets"], function* (transaction) {
      for (const asset of document.assets) {
        if (removed.has(fileOf(asset))) yield transaction.objectStore("assets").delete(asset.record.id);
      }
    });
    return plan;
  });

export const renameInOtherProject = (projectId: string, path: string, newName: string): Promise<void> =>
  whileClosed(projectId, async () => {
    const name = newName.trim();
    const { assets } = await readOtherProjectDocument(projectId);
    const database = await openProjectDatabase(projectId);
    const ids = assets.filter((asset) => fileOf(asset) === path).map(({ record }) => record.id);
    const rows = await Promise.all(ids.map((id) => database.get("assets", id)));
    await writeTogether(database, ["assets"], function* (transaction) {
      for (const row of rows)
        if (name && row && row.name !== name) yield transaction.objectStore("assets").put({ ...row, name });
    });
  });

/** Puts folders into the given order; others keep theirs. */
export const reorderOtherProjectFolders = (
  projectId: string,
  orderedFolderIds: readonly string[],
): Promise<void> =>
  whileClosed(projectId, async () => {
    const database = await openProjectDatabase(projectId);
    const folders = await database.getAll("folders");
    await writeTogether(database, ["folders"], function* (transaction) {
      for (const folder of folders) {
        const velkOrder = orderedFolderIds.indexOf(folder.id);
        if (velkOrder >= 0 && velkOrder !== folder.velkOrder)
          yield transaction.objectStore("folders").put({ ...folder, velkOrder });
      }
    });
  });
