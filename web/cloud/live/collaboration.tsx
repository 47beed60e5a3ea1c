import { PRESENCE_SELECTION_MAX } from "@contracts/live-room";
import { screenToCanvasPoint } from "@document/camera";
import { getSyncState, SCRATCH_PROJECT_ID } from "@document/store";
import { durableIdOf, type EditorWorld, onSelectionChanged, selectedLayers } from "@document/world/core";
import { currentUser } from "@service/session";
import { createEffect, createMemo, createResource, on, onCleanup, Show } from "solid-js";
import { syncStatus } from "../sync/status";
import { visibleWorldRect } from "./follow";
import { PresenceOverlay } from "./overlay";
import { otherPeers, presence } from "./presence";
import { createCollaborationSession } from "./session";
import { type PresenceSocket, VIEW_EVERY_MS } from "./socket";

/** Lets everybody who has the open project work on it together, once the account has it. */
export function Collaboration(props: { world: EditorWorld }) {
  const { projectId } = props.world;
  const [isInAccount] = createResource(
    // Asked again when a save may have been the first one.
    () => projectId !== SCRATCH_PROJECT_ID && currentUser() && { status: syncStatus().kind },
    async () => {
      const state = await getSyncState(projectId);
      return state?.userId === currentUser()?.id && (state?.syncedVersion ?? 0) > 0;
    },
    // With a first value the editor doesn't vanish until this one is there.
    { initialValue: false },
  );
  // A new person in the same page is somebody else to the room.
  const userId = createMemo(() => (isInAccount.latest && currentUser()?.id) || null);
  return (
    <Show when={userId()} keyed>
      <Session world={props.world} />
    </Show>
  );
}

function Session(props: { world: EditorWorld }) {
  const { world } = props;
  tellWhereabouts(world, createCollaborationSession(world));
  return <PresenceOverlay world={world} />;
}

/** Tells the others where the person points, what they have selected and what they see. */
function tellWhereabouts(world: EditorWorld, socket: PresenceSocket): void {
  const canvas = world.canvas as HTMLCanvasElement;
  const listening = new AbortController();
  const { signal } = listening;
  addEventListener(
    "pointermove",
    ({ clientX, clientY, target }) => {
      const box = canvas.getBoundingClientRect();
      const [x, y] = [clientX - box.left, clientY - box.top];
      const isInside = x >= 0 && y >= 0 && x <= box.width && y <= box.height;
      // A drag that began on the canvas may lead over the panels.
      const isOver = isInside && target instanceof Node && canvas.parentElement!.contains(target);
      socket.sendCursor(isOver ? screenToCanvasPoint(world, x, y) : null);
    },
    { signal, capture: true, passive: true },
  );
  const leave = () => socket.sendCursor(null);
  document.documentElement.addEventListener("pointerleave", leave, { signal });
  addEventListener("blur", leave, { signal });
  document.addEventListener("visibilitychange", () => document.hidden && leave(), { signal });

  const tellSelection = () => {
    const ids = selectedLayers(world).flatMap((eid) => durableIdOf(world, eid) ?? []);
    socket.sendSelection(ids.slice(0, PRESENCE_SELECTION_MAX));
  };
  tellSelection();
  onCleanup(onSelectionChanged(world, tellSelection));

  const hasOthers = createMemo(() => otherPeers().length > 0);
  createEffect(
    on(hasOthers, (isWatched) => {
      if (!isWatched) return;
      const timer = setInterval(() => {
        const view = presence.followedView ?? visibleWorldRect(world);
        if (view && !document.hidden) socket.sendView(view);
      }, VIEW_EVERY_MS);
      onCleanup(() => clearInterval(timer));
    }),
  );
  onCleanup(() => listening.abort());
}
