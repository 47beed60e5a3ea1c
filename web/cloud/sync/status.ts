import { createSignal } from "solid-js";

/** What becomes of the open project's changes. */
export type SyncStatus =
  /** Kept on this device only; `no-account` because whoever is signed in hasn't said that it is theirs. */
  | {
      kind: "local";
      reason: "signed-out" | "draft" | "empty" | "unavailable" | "other-account" | "no-account";
    }
  | { kind: "saving" }
  /** Another device's changes must come first, which the person is too busy for. */
  | { kind: "waiting" }
  | { kind: "uploading" | "loading"; done: number; total: number; percent?: number }
  /** `missing` tells why some device lacks the files of media, by asset. */
  | { kind: "saved"; at: number; missing: ReadonlyMap<string, string> }
  | { kind: "offline" }
  | { kind: "deleted" }
  /** A project of a team that the person may only look at now. */
  | { kind: "locked"; reason: "teammate" | "view-only" }
  | { kind: "failed"; message: string };

const [status, setStatus] = createSignal<SyncStatus>({ kind: "local", reason: "draft" });
/** Of the project that this page shows. Reactive. */
export const syncStatus = status;
export { setStatus as setSyncStatus };

const [isSaveDue, setSaveDue] = createSignal(false);
/** There are changes that the account will have in a moment: they wait for a pause, or are on their way. Reactive. */
export const saveIsDue = isSaveDue;
export { setSaveDue };

type Saver = (retried?: string) => Promise<void>;
let saver: Saver | null = null;
/**
 * Saves the open project to the account without waiting for a pause; at once done where nothing saves it. `retried` is
 * an asset whose file gets another chance.
 */
export const saveNow: Saver = async (retried) => saver?.(retried);
export const setSaver = (save: Saver | null): void => void (saver = save);

const [isOfTeam, setIsOfTeam] = createSignal(false);
/** The open project belongs to a team, as far as the account has said. Reactive. */
export const isOfTeamNow = isOfTeam;
export { setIsOfTeam };
