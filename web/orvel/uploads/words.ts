/*
 * Chooses the sentences of the upload sheet from its mode, its entries and its counts. The
 * functions keep nothing and read the sheet's accessors at each call, so in Solid they follow its
 * changes when called where those are tracked. Null means that there is nothing to say.
 */
import { UPLOAD_BATCH_LIMITS } from "./queue";
import type { UploadSheet } from "./sheet";

const filesOf = (count: number) => `${count} ${count === 1 ? "file" : "files"}`;

/** What the button says that saves what was chosen. */
export function submitLabel({ state, uploading, counts }: UploadSheet): string {
  if (state.mode === "url") return uploading() ? "Saving" : "Save";
  const { actionable, retryable, selected, allFinished } = counts();
  if (uploading()) return "Uploading";
  if (allFinished) return "Done";
  // Speaks of retrying only when nothing new is waiting: three left that all failed give "Retry 3
  // files", but one failed among three gives "Upload 3 files" if several are selected.
  if (actionable > 0 && retryable === actionable)
    return retryable === 1 ? "Retry" : `Retry ${filesOf(retryable)}`;
  return selected > 1 && actionable > 0 ? `Upload ${filesOf(actionable)}` : "Upload";
}

/** What is ready to be saved. */
export function footerHint({ state, entries }: UploadSheet): string | null {
  if (state.mode === "url") return state.sourceUrl.trim() ? "Ready to save this link." : null;
  const { length } = entries();
  return length > 0 ? `${length} ${length === 1 ? "reference" : "references"} selected` : null;
}

/** What becomes of files from the media library. */
export const boardHint = ({ state }: UploadSheet): string | null =>
  state.mode === "library" ? "Orvel keeps copies. Your own files stay as they are." : null;

/** How far several files have come. */
export function batchSummary({ state, uploading, counts }: UploadSheet): string | null {
  const { selected, completed, failed } = counts();
  // Finished or failed files count too, so the summary stays when sending is over.
  const hasBegun = uploading() || completed + failed > 0;
  if (state.mode === "url" || selected < 2 || !hasBegun) return null;
  const done = `${completed} of ${selected} uploaded`;
  return failed > 0 ? `${done}, ${failed} failed` : done;
}

export const libraryDetail = ({ entries }: UploadSheet): string =>
  `${filesOf(entries().length)} selected | Up to ${UPLOAD_BATCH_LIMITS.batchMaxFiles} files`;
