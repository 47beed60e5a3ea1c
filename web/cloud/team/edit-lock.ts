import {
  type EditLockAnswer,
  fetchCloudHead,
  releaseEditLockAtOnce,
  requestEditLock,
  StudioApiError,
} from "@service/studio";
import { createEffect, createMemo, createSignal, on, onCleanup, untrack } from "solid-js";
import { isLiveSessionActive, presentTeammateIds, setTeamReadOnly } from "../live/state";
import { isOfTeamNow, setIsOfTeam, syncStatus } from "../sync/status";

const ATTEMPT_EVERY_MS = 15_000;
const RENEW_EVERY_MS = 30_000;
/** Whoever does nothing for so long lets the others in. */
const IDLE_MS = 10 * 60_000;

/** Why a project of a team can't be changed here now. */
export type TeamReadOnly =
  | { kind: "viewer" }
  | { kind: "ended" }
  /** The person is no longer in the team. */
  | { kind: "left" }
  | {
      kind: "teammate";
      editor: { id: string; name?: string; email?: string } | null;
      until?: string;
      /** The service can't be reached, so nobody knows who edits now. */
      isOffline?: true;
    };

/** Whoever edits instead, as others call them. */
export const editorName = ({ editor }: Extract<TeamReadOnly, { kind: "teammate" }>): string =>
  editor?.name || editor?.email || "Somebody in your team";

function readOnlyOf({ reason, readOnly, editor = null, until }: EditLockAnswer): TeamReadOnly {
  if (reason === "viewer_seat") return { kind: "viewer" };
  return readOnly ? { kind: "ended" } : { kind: "teammate", editor, until };
}

/**
 * Lets one member of a team at a time edit its project, and tells why it can't be edited here. Belongs to the calling
 * owner, whose end gives the project back to the others.
 */
export function createTeamEditLock(
  projectId: string,
  /** The project can be changed again; others may have done so meanwhile. */
  { onRegained }: { onRegained(): void },
) {
  const [readOnly, setReadOnly] = createSignal<TeamReadOnly | null>(null);
  const closing = new AbortController();
  const { signal } = closing;
  let isHeld = false;
  let isRunning = false;
  let isWanted = false;
  /** Whether it is a team's at all; null until the account has said so. */
  let isOfTeam: boolean | null = null;
  let acquiredAt = 0;
  let activeAt = Date.now();

  async function giveBack() {
    isHeld = false;
    acquiredAt = 0;
    await requestEditLock(projectId, "release").catch(() => {});
  }

  async function ask() {
    if (isOfTeam === null) {
      isOfTeam = !!(await fetchCloudHead(projectId, signal))?.team_id;
      // What saves the project looks at it later, and others want to know before.
      if (isOfTeam) setIsOfTeam(true);
    }
    if (!isOfTeam) return;
    const answer = await requestEditLock(projectId, "acquire", signal);
    // The answer of a page that has ended is a lock that nobody would give back.
    if (signal.aborted) return void (answer.held && !answer.personal && giveBack());
    acquiredAt = Date.now();
    isOfTeam = !answer.personal;
    isHeld = answer.held && isOfTeam;
    if (!answer.held) return void setReadOnly(readOnlyOf(answer));
    // In the room everything that the others did is here already.
    const isOutdated = untrack(() => readOnly() !== null && !isLiveSessionActive());
    setReadOnly(null);
    if (isOutdated) onRegained();
  }

  /** Without an answer things stay as they are. */
  function takeRefusal(error: unknown) {
    if (!(error instanceof StudioApiError)) return;
    if (error.status === 404) setReadOnly({ kind: "left" });
    if (error.kind === "offline") {
      setReadOnly((state) => (state?.kind === "teammate" ? { ...state, isOffline: true } : state));
    }
    // Nobody else has a deleted project any more.
    if (error.kind === "deleted") {
      isOfTeam = isHeld = false;
      setIsOfTeam(false);
      setReadOnly(null);
    }
  }

  async function attempt(isForced = false): Promise<void> {
    if (signal.aborted || isOfTeam === false) return;
    if (isRunning) {
      isWanted ||= isForced;
      return;
    }
    if (document.visibilityState === "hidden") return;
    const isIdle = Date.now() - activeAt > IDLE_MS && !readOnly();
    if (isIdle && !isHeld) return;
    isRunning = true;
    try {
      if (isIdle) await giveBack();
      else if (isForced || !isHeld || Date.now() - acquiredAt >= RENEW_EVERY_MS) await ask();
    } catch (error) {
      takeRefusal(error);
    } finally {
      isRunning = false;
    }
    if (isWanted) {
      isWanted = false;
      await attempt(true);
    }
  }

  const onActivity = () => {
    const wasIdle = Date.now() - activeAt > IDLE_MS;
    activeAt = Date.now();
    if (wasIdle && !isHeld) void attempt(true);
  };
  const onVisible = () => document.visibilityState === "visible" && void attempt(true);
  const timer = setInterval(() => void attempt(), ATTEMPT_EVERY_MS);
  for (const type of ["pointerdown", "keydown"]) {
    addEventListener(type, onActivity, { capture: true, signal });
  }
  document.addEventListener("visibilitychange", onVisible, { signal });
  for (const type of ["offline", "online"]) addEventListener(type, () => void attempt(true), { signal });
  addEventListener("pagehide", () => isHeld && releaseEditLockAtOnce(projectId), { signal });
  // It may come into a team while it is open here.
  createEffect(
    on(
      () => isOfTeamNow() || syncStatus().kind === "locked",
      (isTeams) => {
        if (!isTeams || isOfTeam !== false) return;
        isOfTeam = true;
        void attempt(true);
      },
    ),
  );
  createEffect(() => setTeamReadOnly(readOnly()));
  // Whoever edits together with others saves for all of them, until they leave.
  const editor = () => {
    const state = readOnly();
    return state?.kind === "teammate" ? state.editor?.id : undefined;
  };
  // A page where nobody did anything for long has let the others in, and hears of it once it is to save what they do. One
  // that no longer finds the project hears why.
  const isRefused = () =>
    (syncStatus().kind === "locked" || (syncStatus().kind === "deleted" && isOfTeamNow())) &&
    readOnly() === null;
  createEffect(on(isRefused, (isTaken) => isTaken && void ask().catch(takeRefusal), { defer: true }));
  const isEditorPresent = createMemo(() => presentTeammateIds().includes(editor() ?? ""));
  createEffect(on(isEditorPresent, (isPresent) => isPresent || void attempt(true), { defer: true }));
  void attempt(true);
  onCleanup(() => {
    setTeamReadOnly(null);
    // Not where the project is only opened anew.
    setIsOfTeam(false);
    clearInterval(timer);
    closing.abort();
    if (isHeld) void giveBack();
  });
  return readOnly;
}
