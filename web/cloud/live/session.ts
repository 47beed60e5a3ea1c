import type { RoomMessage, SavedVersion } from "@contracts/live-room";
import {
  createJournalCheckpoint,
  getSyncState,
  type ProjectStore,
  readText,
  shareEntityRows,
  updateSyncState,
} from "@document/store";
import type { EditorWorld } from "@document/world/core";
import { notices } from "@ground/page";
import { currentUser, freshSession } from "@service/session";
import { createEffect, on, onCleanup } from "solid-js";
import { copiesOfProject } from "../sync/device";
import { tellRoomMerge } from "../sync/news";
import { takeRestored } from "../sync/restore";
import { LiveEditsEngine } from "./engine";
import { createLiveMediaShare } from "./media";
import { createLiveMountRefresher } from "./mounts";
import { applyPresenceMessage, presence, resetPresence } from "./presence";
import { buildPresenceUrl, createPresenceSocket, type PresenceStatus } from "./socket";
import {
  canSendLiveEdits,
  endLiveState,
  expectLiveRoom,
  isLiveSessionActive,
  liveRoomInStep,
  noteLiveEdits,
  setLiveRoomInStep,
  setRoomLink,
  settleWhoSaves,
  teamReadOnly,
} from "./state";

/**
 * Brings the open project into its room: everybody's edits, media and pointers. Belongs to the calling owner. Answers the
 * socket, for those who tell where the person is.
 */
export function createCollaborationSession(world: EditorWorld) {
  const { projectId } = world;
  const { queue } = world.store as ProjectStore;
  let isOpen = false;
  /** What the room has said about the person's right; null before its welcome. */
  let mayEdit: boolean | null = null;
  let engine: LiveEditsEngine | null = null;
  /** What others have saved while this copy wasn't in step yet. */
  let heardSaved: (() => void) | null = null;

  expectLiveRoom();
  const socket = createPresenceSocket({
    url: buildPresenceUrl(projectId),
    token: async () => (await freshSession()).data?.accessToken ?? null,
    onMessage: receive,
    onStatus,
  });
  const mounts = createLiveMountRefresher(world, () => engine?.syncing ?? false);
  const media = createLiveMediaShare(world, {
    onReady: () => engine?.assetsReady(),
    onChanged: () => engine?.assetsChanged(),
    onFile: mounts.poke,
  });

  function startEngine(): LiveEditsEngine {
    media.start();
    return new LiveEditsEngine(world, {
      send: (id, ops) => socket.send({ t: "edit", id, ops: [...ops] }),
      askSync: (from) => void askRoom(from),
      readVersion,
      connected: () => isOpen && mayEdit !== null,
      canSend: () => mayEdit === true && canSendLiveEdits(),
      onApplied(changed) {
        noteLiveEdits();
        if (changed.size > 0) mounts.poke();
      },
      onSynced,
      onMerged: tellRoomMerge,
      assets: media,
    });
  }
  /** A copy that was never in the room builds on a version of the account. */
  async function askRoom(from: number | undefined) {
    const version = from === undefined ? (await getSyncState(projectId))?.syncedVersion : undefined;
    if (from !== undefined) socket.send({ t: "sync-ask", from });
    else if (version) socket.send({ t: "sync-ask", version });
  }
  async function readVersion(version: number) {
    const { entities, letters = [] } = await copiesOfProject(projectId, currentUser()!.id).fetchVersion(
      version,
    );
    const checkpoint = createJournalCheckpoint(shareEntityRows(entities));
    for (const { id, text, l, w } of letters) checkpoint.texts.set(id, readText(text, l, w));
    return checkpoint;
  }
  function stopEngine() {
    engine?.stop();
    engine = null;
    media.stop();
  }

  function onStatus(status: PresenceStatus) {
    isOpen = status === "open";
    if (isOpen) return;
    resetPresence();
    mayEdit = null;
    setLiveRoomInStep(false);
    engine?.disconnected();
  }

  function onSynced(ok: boolean) {
    setLiveRoomInStep(ok && isOpen);
    settleWhoSaves();
    noteLiveEdits();
    if (ok && takeRestored(projectId)) socket.send({ t: "restored" });
    heardSaved?.();
    heardSaved = null;
  }

  /** The account's newest version is the room's copy as it was a moment ago: what was made since builds on it. */
  async function noteSaved({ version, sha256, age = 0 }: SavedVersion, heardAt: number) {
    if (!isLiveSessionActive()) return;
    // What has come is in the project, too.
    engine?.flush();
    await queue.drain();
    const state = await getSyncState(projectId);
    // Told again when somebody comes, it has nothing of what was made since.
    const syncedAt =
      state?.syncedVersion === version ? state.syncedAt : new Date(heardAt - age).toISOString();
    await updateSyncState(projectId, {
      syncedVersion: version,
      syncedHash: sha256,
      syncedAt,
      sentHash: undefined,
    });
  }
  /** The others have all that is in the version that this copy builds on. */
  async function tellSaved() {
    if (engine?.hasUntold) return;
    const state = await getSyncState(projectId);
    const { syncedVersion: version = 0, syncedHash: sha256 = "" } = state ?? {};
    const isOurs = liveRoomInStep() && !isLiveSessionActive();
    if (state && version > 0 && sha256 && isOurs) {
      const age = Math.max(0, Date.now() - Date.parse(state.syncedAt));
      socket.send({ t: "saved", version, sha256, age });
    }
  }
  setRoomLink({
    // Only now the room has something to go on from.
    noteSave: () => void (engine ? tellSaved() : enter()),
    settle: async () => engine?.settle(),
    noteUpload: media.refreshSoon,
    isAwaited: media.isAwaited,
  });

  /** The room has let the page in. A project that was never saved has nothing that others could have, too. */
  async function enter() {
    if (!engine && !(await getSyncState(projectId))?.syncedVersion) return;
    if (!isOpen || mayEdit === null) return;
    setLiveRoomInStep(false);
    expectLiveRoom();
    engine ??= startEngine();
    engine.beginSync();
  }

  function receive(message: RoomMessage): void {
    applyPresenceMessage(message);
    switch (message.t) {
      case "welcome":
        mayEdit = message.canEdit;
        if (message.edits) void enter();
        else stopEngine();
        break;
      case "join":
        settleWhoSaves();
        void tellSaved();
        break;
      case "leave":
        settleWhoSaves();
        break;
      case "edit":
        engine?.receive(message.id, message.ops, message.seq, message.ago);
        break;
      case "sync-from":
        engine?.syncFrom(message.version, message.seq, message.age);
        break;
      case "sync-none":
        engine?.syncNone(message.seq);
        break;
      case "restored":
        notices.info(
          `${presence.peers[message.sid]?.name ?? "Somebody"} went back to an older version`,
          "What was here before is in Version history.",
        );
        break;
      case "saved": {
        const at = Date.now();
        const note = () => void noteSaved(message, at);
        if (liveRoomInStep()) note();
        else heardSaved = note;
      }
    }
  }

  // The room gives rights when somebody comes in: whose right has changed since comes in anew.
  createEffect(on(canSendLiveEdits, (canSend) => canSend !== mayEdit && socket.reconnect(), { defer: true }));
  createEffect(on(teamReadOnly, settleWhoSaves, { defer: true }));
  onCleanup(() => {
    setRoomLink(null);
    stopEngine();
    mounts.stop();
    socket.close();
    endLiveState();
  });
  return socket;
}
