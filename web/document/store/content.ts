import type { AssetRecord } from "@document/sources";
import type { MediaFolder } from "@document/world/core";
import type { ProjectDocument } from "./document";
import { isLayerRow } from "./journal/kinds";
import type { ProjectSyncState } from "./sync-state";

export function countProjectContents({ entities, assets }: Pick<ProjectDocument, "entities" | "assets">) {
  const scenes = entities.filter((row) => "Scene" in row).length;
  // Effects, tracks and fills have rows of their own, and nobody calls them layers.
  const layers = entities.filter((row) => isLayerRow(row) && !("Scene" in row) && !("IsMask" in row)).length;
  return { scenes, layers, media: assets.length };
}

export function countDocumentRecords(document: Pick<ProjectDocument, "entities" | "assets" | "folders">) {
  const { entities, assets, folders } = document;
  return { entities: entities.length, assets: assets.length, folders: folders.length };
}

/** Whether anybody would miss a copy of a project. */
export const hasLocalContent = (document: Parameters<typeof countDocumentRecords>[0]): boolean =>
  Object.values(countDocumentRecords(document)).some((count) => count > 0);

/** What a starter item looked like when the project received it. */
export function starterFingerprint(name: string, hash: string | null, folderId: string | null): string {
  return JSON.stringify([name, hash, folderId]);
}

type StarterItem = { velkStarterFingerprint?: string };
const isOwnAsset = ({ name, hash, folderId, velkStarterFingerprint }: AssetRecord) =>
  velkStarterFingerprint !== starterFingerprint(name, hash ?? null, folderId ?? null);
const isOwnFolder = (folder: MediaFolder & StarterItem) =>
  folder.velkStarterFingerprint !== starterFingerprint(folder.name, null, folder.parentId ?? null);

/** Whether the person made anything in the project, besides what every new one holds. */
export function hasUserContent(project: {
  entities: number;
  undo: number;
  redo: number;
  assets: readonly AssetRecord[];
  folders: readonly MediaFolder[];
}): boolean {
  if (project.entities > 0 || project.undo > 0 || project.redo > 0) return true;
  return project.assets.some(isOwnAsset) || project.folders.some(isOwnFolder);
}

/** Whether a local copy without layers may be saved over the account's copy. */
export function mayReplaceWithEmptyCopy(
  state: ProjectSyncState | undefined,
  sawContent: boolean,
  local: { assets: number; folders: number },
): boolean {
  if (sawContent || !state || state.syncedVersion === 0) return true;
  const synced = state.syncedContent;
  if (!synced || synced.entities > 0) return false;
  return local.assets > 0 || local.folders > 0 || (synced.assets === 0 && synced.folders === 0);
}
