import { missExportCopy, saveExportCopy } from "@contracts/exports";
import { ask, StudioApiError } from "@service/studio";
import { reportCopyProblem } from "./problems";

export const MAX_COPY_BYTES = 75 * 2 ** 20;

export const uploadCopy = (recordId: number, copy: Blob, ownerId?: string) =>
  ask(saveExportCopy, { path: { id: String(recordId) }, body: copy, ownerId });

/** Tells the account that no copy will come. */
export const missCopy = (recordId: number): void =>
  void ask(missExportCopy, { path: { id: String(recordId) } }).catch(() => {});

/** Says what is wrong with a copy that can't be sent. */
export function isSendable(copy: Blob | null | undefined): copy is Blob {
  if (!copy?.size) reportCopyProblem("nothing to upload");
  else if (copy.size > MAX_COPY_BYTES) {
    reportCopyProblem(`copy too large (${Math.round(copy.size / 2 ** 20)} MB)`);
  } else return true;
  return false;
}

/** For a copy that the desktop process remembers: it may come again later. */
export async function uploadCopyForQueue(
  recordId: number,
  copy: Blob | null,
  ownerId?: string,
): Promise<"done" | "retry"> {
  try {
    if (isSendable(copy)) await uploadCopy(recordId, copy, ownerId);
    else missCopy(recordId);
  } catch (error) {
    const isPassing = error instanceof StudioApiError && /^(offline|unauthenticated)$/.test(error.kind);
    reportCopyProblem(isPassing ? "upload failed, will try again" : "upload failed", error);
    if (isPassing) return "retry";
    missCopy(recordId);
  }
  return "done";
}
