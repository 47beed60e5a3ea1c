import { createSignal } from "solid-js";

/** What becomes of the open project's changes. */
export type SyncStatus =
  /** Kept on this device only; `other-account` because it belongs to somebody else. */
  | { kind: "local"; reason: "signed-out" | "draft" | "empty" | "unavailable" | "other-account" }
  | { kind: "saving" }
  | { kind: "uploading" | "loading"; done: number; total: number }
  | { kind: "saved"; at: number; missing: ReadonlyMap<string, number> }
  | { kind: "offline" }
  | { kind: "deleted" }
  | { kind: "failed"; message: string };

const [status, setStatus] = createSignal<SyncStatus>({ kind: "local", reason: "draft" });
/** Of the project that this page shows. Reactive. */
export const syncStatus = status;
export { setStatus as setSyncStatus };
