import { listRemoteMappings, type RemoteMapping, SCRATCH_PROJECT_ID } from "@document/store";
import type { EditorWorld } from "@document/world/core";

/**
 * Which files of the account are those of the project. "Replace" gives an asset another file: what the account has of it is
 * a file of its own from then on.
 */
export async function listUploads({
  projectId,
  assets,
}: Pick<EditorWorld, "projectId" | "assets">): Promise<RemoteMapping[]> {
  if (projectId === SCRATCH_PROJECT_ID) return [];
  const mappings = await listRemoteMappings(projectId);
  return [...mappings.values()].filter(({ assetId, sourceHash }) => assets.get(assetId)?.hash === sourceHash);
}
