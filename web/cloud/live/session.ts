import type { RoomMessage, SavedVersion } from "@contracts/live-room";
import { getSyncState, type ProjectStore, updateSyncState } from "@document/store";
import type { EditorWorld } from "@document/world/core";
import { notices } from "@ground/page";
import { freshSession } from "@service/session";
import { createEffect, on, onCleanup } from "solid-js";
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
  let askers: string[] = [];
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
      askSync: (skip) => socket.send({ t: "sync-ask", skip: [...skip] }),
      connected: () => isOpen && mayEdit !== null,
      isAlone: () => Object.keys(presence.peers).length === 0,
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
  function stopEngine() {
    engine?.stop();
    engine = null;
    media.stop();
  }

  function onStatus(status: PresenceStatus) {
    isOpen = status === "open";
    if (isOpen) return;
    resetPresence();
    askers = [];
    mayEdit = null;
    setLiveRoomInStep(false);
    engine?.disconnected();
  }

  function onSynced(ok: boolean) {
    setLiveRoomInStep(ok && isOpen);
    settleWhoSaves();
    noteLiveEdits();
    if (ok && takeRestored(projectId)) socket.send({ t: "restored" });
    for (const asker of askers.splice(0)) answer(asker);
    heardSaved?.();
    heardSaved = null;
  }

  function answer(to: string) {
    if (!engine || engine.syncing) askers.push(to);
    else for (const part of engine.answerSync()) socket.send({ t: "sync", to, ...part });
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
    engine?.noteSaved(version, Date.parse(syncedAt));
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
      engine?.flush();
      const at = Date.parse(state.syncedAt);
      engine?.noteSaved(version, at);
      socket.send({ t: "saved", version, sha256, age: Math.max(0, Date.now() - at) });
    }
  }
  setRoomLink({
    noteSave: () => void tellSaved(),
    noteUpload: media.refreshSoon,
    isAwaited: media.isAwaited,
  });

  function receive(message: RoomMessage): void {
    applyPresenceMessage(message);
    switch (message.t) {
      case "welcome": {
        mayEdit = message.canEdit;
        if (!message.edits) {
          stopEngine();
          break;
        }
        engine ??= startEngine();
        engine.setSid(message.you.sid, message.room);
        if (message.peers.length > 0) {
          setLiveRoomInStep(false);
          expectLiveRoom();
          engine.beginSync();
        } else onSynced(true);
        engine.connected();
        break;
      }
      case "join":
        settleWhoSaves();
        void tellSaved();
        break;
      case "leave":
        settleWhoSaves();
        engine?.peerLeft(message.sid);
        break;
      case "edit":
        engine?.receive(message.sid, message.id, message.ops, message.seq);
        break;
      case "sync-ask":
        answer(message.sid);
        break;
      case "sync-from":
        engine?.syncFrom(message.sid);
        break;
      case "sync":
        engine?.receiveSync(message);
        break;
      case "sync-none":
        engine?.syncNone();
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
