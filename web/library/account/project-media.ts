import { onAuthEvent } from "@engine/cloud";
import { decodeDocumentBody, fetchVersionBody } from "@engine/cloud/studio";
import { listProjectMedia, type ProjectMediaIndex } from "@engine/store";
import { createProjectIndexCache, type SavedProject } from "./project-index-cache";

async function readSavedMedia(project: SavedProject, signal: AbortSignal): Promise<ProjectMediaIndex> {
  const body = await fetchVersionBody(project.id, project.version, signal);
  const document = JSON.parse(await decodeDocumentBody(body));
  return listProjectMedia({ projectId: project.id, document, fallbackCreatedAt: project.updated_at });
}

/** What the account's other projects hold. */
export const projectIndexCache = createProjectIndexCache({ fetch: readSavedMedia });

onAuthEvent((_event, session, before) => {
  if (session?.user.id !== before?.user.id) projectIndexCache.clear();
});
