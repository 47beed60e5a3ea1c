import { createRoot, createSignal } from "solid-js";
import type { TeamReadOnly } from "../team/edit-lock";
import { isOpenEarlierElsewhere, otherPeers } from "./presence";

// What a live session means for the rest of the page: who saves, and whether the person may edit although somebody else
// has the project.

/** A socket that breaks comes back soon, mostly: until then nothing changes for the person. */
const GRACE_MS = 6000;
/** So long a page may take into the room. What the person does before goes along. */
const ENTRY_MS = 15_000;
/** A teammate whose page broke off keeps the edit lock for so long. */
const LOCK_OUTLASTS_MS = 90_000;

const signals = createRoot(() => {
  const [inStep, setInStep] = createSignal(false);
  const [isLive, setIsLive] = createSignal(false);
  const [readOnly, setReadOnly] = createSignal<TeamReadOnly | null>(null);
  const [lastSeen, setLastSeen] = createSignal<ReadonlySet<string>>(new Set());
  const [revision, setRevision] = createSignal(0);
  /** Null until the room has said who is there. */
  const [isSavedElsewhere, setIsSavedElsewhere] = createSignal<boolean | null>(null);
  return {
    ...{ revision, setRevision },
    ...{ inStep, setInStep, isLive, setIsLive, readOnly, setReadOnly },
    ...{ lastSeen, setLastSeen, isSavedElsewhere, setIsSavedElsewhere },
  };
});

/** Whether this copy is the room's, so that everybody's edits reach it and its edits everybody. Reactive. */
export const liveRoomInStep = signals.inStep;

/** Rises with each change that others made in the room: whoever saves has more to save then. Reactive. */
export const liveEditsRevision = signals.revision;
export const noteLiveEdits = (): void => void signals.setRevision((count) => count + 1);

/** Why the team's project could not be changed here without the others. Reactive. */
export const teamReadOnly = signals.readOnly;
export const setTeamReadOnly = signals.setReadOnly;

/** Whether the person may change the project while they are in its room. Reactive. */
export const canSendLiveEdits = (): boolean => (teamReadOnly()?.kind ?? "teammate") === "teammate";

/** Other people in the room, by account. Reactive. */
export const presentTeammateIds = (): string[] =>
  liveRoomInStep() ? [...new Set(otherPeers().map(({ userId }) => userId))] : [];

let graceTimer: ReturnType<typeof setTimeout> | undefined;
function endLiveIn(delayMs: number): void {
  clearTimeout(graceTimer);
  graceTimer = setTimeout(() => signals.setIsLive(false), delayMs);
}

export function setLiveRoomInStep(isInStep: boolean): void {
  if (!isInStep && signals.inStep()) endLiveIn(GRACE_MS);
  signals.setInStep(isInStep);
  if (!isInStep) return;
  clearTimeout(graceTimer);
  signals.setIsLive(true);
}

/** The page is on its way into the room. */
export function expectLiveRoom(): void {
  if (signals.inStep()) return;
  signals.setIsLive(true);
  endLiveIn(ENTRY_MS);
}

const leavers = new Map<string, ReturnType<typeof setTimeout>>();

/**
 * Works out who saves. One page does for everybody: the holder of the team's edit lock, and of one person's pages the
 * one that came first. To be called whenever somebody comes or goes, or the lock changes hands.
 */
export function settleWhoSaves(): void {
  if (!liveRoomInStep()) return;
  const present = new Set(presentTeammateIds());
  for (const id of present) {
    clearTimeout(leavers.get(id));
    leavers.delete(id);
  }
  for (const id of signals.lastSeen()) {
    if (present.has(id)) continue;
    if (!leavers.has(id))
      leavers.set(
        id,
        setTimeout(() => forget(id), LOCK_OUTLASTS_MS),
      );
    present.add(id);
  }
  signals.setLastSeen(present);
  const state = teamReadOnly();
  if (state === null) signals.setIsSavedElsewhere(isOpenEarlierElsewhere());
  // Whoever only looks takes everything from the others, if there are any.
  else if (state.kind !== "teammate") signals.setIsSavedElsewhere(present.size > 0);
  else signals.setIsSavedElsewhere(present.has(state.editor?.id ?? ""));
}

function forget(id: string): void {
  leavers.delete(id);
  signals.setLastSeen((before) => new Set([...before].filter((one) => one !== id)));
  settleWhoSaves();
}

/** The session is over. */
export function endLiveState(): void {
  clearTimeout(graceTimer);
  for (const timer of leavers.values()) clearTimeout(timer);
  leavers.clear();
  signals.setInStep(false);
  signals.setIsLive(false);
  signals.setLastSeen(new Set<string>());
  signals.setIsSavedElsewhere(null);
}

/**
 * Whether the project is kept by others in the room: what is done here they save, and what they do comes from them and
 * not from the account. Reactive.
 */
export const isLiveSessionActive = (): boolean =>
  signals.isLive() && (signals.isSavedElsewhere() ?? teamReadOnly()?.kind === "teammate");

/** Whether the project can't be changed here just now. Reactive. */
export const isReadOnlyHere = (): boolean =>
  !canSendLiveEdits() || (teamReadOnly() !== null && !isLiveSessionActive());

interface RoomLink {
  /** The account has all that this copy has had up to now. */
  noteSave(): void;
  /** Settles when the room has all that the person did, or doesn't take it soon. */
  settle(): Promise<void>;
  /** The account has files that it didn't have. */
  noteUpload(): void;
  /** Whether somebody else has just brought this asset, so that its file is still on its way. */
  isAwaited(assetId: string): boolean;
}
const NO_LINK: RoomLink = { noteSave() {}, async settle() {}, noteUpload() {}, isAwaited: () => false };
let link = NO_LINK;
/** What the others in the room should hear of saving. */
export const roomLink = (): RoomLink => link;
export const setRoomLink = (next: RoomLink | null): void => void (link = next ?? NO_LINK);
