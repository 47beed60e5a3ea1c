/*
 * Fetches a project's body at its saved version, decodes and parses it, and lists its media,
 * through one cache for the whole page.
 */
import { listProjectMedia, type ProjectMediaIndex } from "@document/store";
import { onAuthEvent } from "@service/session";
import { decodeDocumentBody, fetchVersionBody } from "@service/studio";
import { createProjectIndexCache, type SavedProject } from "./project-index-cache";

async function readSavedMedia(project: SavedProject, signal: AbortSignal): Promise<ProjectMediaIndex> {
  const body = await fetchVersionBody(project.id, project.version, signal);
  const document = JSON.parse(await decodeDocumentBody(body));
  return listProjectMedia({ projectId: project.id, document, fallbackCreatedAt: project.updated_at });
}

/** What the account's other projects hold. */
export const projectIndexCache = createProjectIndexCache({ fetch: readSavedMedia });

// A new session of the same person keeps the cache. Clearing also rejects loads on their way.
onAuthEvent((_event, session, before) => {
  if (session?.user.id !== before?.user.id) projectIndexCache.clear();
});
