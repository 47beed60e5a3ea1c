/*
 * Leads an import from the list of saved templates to a summary of what became of them. It sorts
 * the account's projects into finished and provisional ones, has the templates read into folder
 * groups, cuts those into chunks and builds the chunks one by one. All steps write to the same
 * outcomes, and the first obstacle keeps the later chunks from being built.
 */
import { currentUser } from "@service/session";
import { listCloudProjects } from "@service/studio";
import { groupImportChunks } from "../read/identities";
import { importChunk } from "./chunk";
import { readLibrary } from "./library";
import { readMembers } from "./members";
import { createOutcomes, type ImportRunSummary } from "./outcomes";
import { listV1Folders, listV1Templates } from "./saved-templates";

/** Asked once, and only when it is needed. */
function once<T>(ask: () => Promise<T>): () => Promise<T> {
  // A rejected promise is kept too: if the library can't be listed, everyone who asks in this run
  // gets the same error.
  let asked: Promise<T> | undefined;
  return () => (asked ??= ask());
}

/** Turns all that the person saved in the first generation into projects, twenty templates each. */
export async function runV1TemplateImport({ signal }: { signal: AbortSignal }): Promise<ImportRunSummary> {
  const saved = await listV1Templates();
  const outcomes = createOutcomes(saved.ids.length, saved.truncated);
  if (!saved.ids.length) return outcomes.summarize();
  const userId = currentUser()?.id;
  if (!userId) throw new Error("no signed-in user to import for");

  const listed = await listCloudProjects(signal, { provisional: true });
  const cloud = new Map(listed.filter((one) => !one.provisional_since).map((one) => [one.id, one]));
  const unfinished = new Set(listed.filter((one) => one.provisional_since).map(({ id }) => id));
  const library = once(readLibrary);
  // Names are a nicety: when they can't be had, the map is empty and the projects are built with a
  // null `folderName`.
  const folders = once(() => listV1Folders().catch((): ReadonlyMap<string, string> => new Map()));

  const { groups, unreadable } = await readMembers(saved, { cloud, library, outcomes, signal });
  const chunks = [...groups].flatMap(([key, entries]) =>
    groupImportChunks(key, entries, userId).map((chunk) => ({ key, chunk })),
  );
  /** Why no more is built. */
  let obstacle = unreadable
    ? `${unreadable} saved template(s) could not be read; the whole import retries later`
    : null;
  for (const { key, chunk } of chunks) {
    if (signal.aborted) break;
    if (!chunk.members.length) continue;
    if (obstacle) {
      // Each member still gets an outcome, so the summary tells why it wasn't built.
      outcomes.addAll(chunk.members, { outcome: "failed", error: obstacle });
      continue;
    }
    const folderName = (chunk.folderId && (await folders()).get(chunk.folderId)) || null;
    const account = { userId, cloud, unfinished, library: await library() };
    // Null lets the next chunk go ahead; a text stops the building and becomes the error of the
    // members that remain.
    obstacle = await importChunk(chunk, key, { ...account, folderName, outcomes, signal });
  }
  return outcomes.summarize();
}
