import { StudioApiError } from "@service/studio";
import type { SyncStatus } from "./status";

/** What a person is told when a save fails, and whether it may pass by itself. */
export function mapSaveError(error: unknown): { status: SyncStatus; mayPass: boolean } {
  const failed = (message: string, mayPass: boolean) => ({
    status: { kind: "failed", message } as const,
    mayPass,
  });
  if (!(error instanceof StudioApiError)) {
    return failed((error instanceof Error && error.message) || "Save failed", true);
  }
  const { kind, status = 0, message, detail } = error;
  if (kind === "offline") return { status: { kind: "offline" }, mayPass: true };
  if (kind === "deleted") return { status: { kind: "deleted" }, mayPass: false };
  if (kind === "locked") {
    const reason = detail?.error === "editing_elsewhere" ? "teammate" : "view-only";
    return { status: { kind: "locked", reason }, mayPass: true };
  }
  if (kind === "unauthenticated") return { status: { kind: "local", reason: "signed-out" }, mayPass: false };
  if (kind === "unavailable") return { status: { kind: "local", reason: "unavailable" }, mayPass: false };
  if (kind === "too_large" && detail?.error === "quota_exceeded") {
    return failed(
      "Your account has no room left, so this project is only stored in this browser. Delete projects or media you no longer need to save it.",
      false,
    );
  }
  if (kind === "too_large") {
    const limit = Number(detail?.maxBytes);
    const most = limit ? ` (limit ${Math.round(limit / 2 ** 20)} MB)` : "";
    return failed(`This project is too large to save to the cloud${most}.`, false);
  }
  // What stands there is the service's own code.
  const unknown = "Your account didn’t take the last change. Your work is safe in this browser.";
  return failed(kind === "failed" ? unknown : message, status < 400 || status >= 500);
}
