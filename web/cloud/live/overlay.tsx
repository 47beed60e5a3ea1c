/*
 * Draws, above the canvas, where peers point and what they have selected, and puts a coloured
 * frame around it while somebody is followed. Solid builds a pointer element for each of
 * `allPeers()` and a path for each of `otherPeers()`, and their refs go into maps by `sid`. A loop
 * that runs with each animation frame moves those elements directly, so neither pointer motion nor
 * camera motion renders the component anew. Selections travel as durable ids and are turned into
 * entities of this world before they are drawn.
 */
import type { PresencePeer } from "@contracts/live-room";
import { entityScreenQuad } from "@document/camera";
import { type EditorWorld, isLive } from "@document/world/core";
import { createEffect, For, onCleanup, Show } from "solid-js";
import { Portal } from "solid-js/web";
import { createFollower } from "./follow";
import {
  allPeers,
  followUser,
  otherPeers,
  presence,
  presenceColor,
  presenceFaces,
  presenceName,
} from "./presence";

/** The part of the way that a pointer goes with each frame. */
const SMOOTHING = 0.35;

/** Durable ids lead to entities of this page, which are found once and looked for again when they have gone. */
function createEntityFinder(world: EditorWorld) {
  let eids = new Map<string, number>();
  return (id: string): number | null => {
    let eid = eids.get(id);
    // Checks the remembered entity against the world as well: its number may by now have no
    // durable id or another one, and the outline would go around the wrong layer.
    if (eid === undefined || world.durableIds.get(eid) !== id) {
      eids = new Map(Array.from(world.durableIds, ([eid, id]) => [id, eid]));
      eid = eids.get(id);
    }
    return eid !== undefined && isLive(world, eid) ? eid : null;
  };
}

/** The pointers of other pages and what is selected there, over the canvas, and the frame of whoever follows somebody. */
export function PresenceOverlay(props: { world: EditorWorld }) {
  // Read once, so a different world needs a new instance of the component.
  const { world } = props;
  const pointers = new Map<string, { element: HTMLElement; x: number; y: number; isShown: boolean }>();
  const outlines = new Map<string, SVGPathElement>();
  const findEntity = createEntityFinder(world);
  const follow = createFollower(world);

  function placePointer({ sid, cursor }: PresencePeer) {
    const pointer = pointers.get(sid);
    if (!pointer) return;
    pointer.element.style.visibility = cursor ? "visible" : "hidden";
    if (cursor) {
      // A pointer that was hidden jumps to its place instead of gliding in from where it was last.
      // One in view at x 0 with its cursor at 100 goes to 35, then to 57.75.
      const share = pointer.isShown ? SMOOTHING : 1;
      pointer.x += (cursor.x - pointer.x) * share;
      pointer.y += (cursor.y - pointer.y) * share;
      const { a, b, c, d, e, f } = world.camera;
      // Smoothing happens before the camera is applied, so a pan or zoom moves the pointer at
      // once, without lag. With a and d 2, b and c 0, e 10 and f 20, the point (5, 5) lands at
      // (20, 30).
      const [x, y] = [a * pointer.x + c * pointer.y + e, b * pointer.x + d * pointer.y + f];
      pointer.element.style.transform = `translate(${x}px, ${y}px)`;
    }
    pointer.isShown = cursor !== null;
  }

  function drawOutline({ sid, selection }: PresencePeer) {
    const shapes = selection.flatMap((id) => {
      const eid = findEntity(id);
      // An id without a live entity here adds nothing to the path.
      if (eid === null) return [];
      // At a resolution of 2, a corner at (200, 100) becomes "100.0 50.0".
      const corners = entityScreenQuad(world, eid).map(
        ({ x, y }) => `${(x / world.resolution).toFixed(1)} ${(y / world.resolution).toFixed(1)}`,
      );
      return `M${corners.join("L")}Z`;
    });
    // An empty selection writes an empty path, which clears the previous outline. Peers that are
    // only in `allPeers()` have no path and are passed over.
    outlines.get(sid)?.setAttribute("d", shapes.join(""));
  }

  createEffect(() => {
    if (otherPeers().length === 0 && presence.me && presence.followedUserId) followUser(null);
    if (allPeers().length === 0) return;
    let frame = requestAnimationFrame(function draw() {
      // Comes first, so that a camera it moves already counts for the pointers and outlines of
      // this frame.
      follow();
      for (const peer of allPeers()) {
        placePointer(peer);
        drawOutline(peer);
      }
      frame = requestAnimationFrame(draw);
    });
    // `frame` holds the newest request, so this ends the loop when the effect runs again or the
    // component goes.
    onCleanup(() => cancelAnimationFrame(frame));
  });

  const followed = () => presenceFaces().find(({ userId }) => userId === presence.followedUserId);
  createEffect(() => {
    if (!followed()) return;
    const onKey = (event: KeyboardEvent) => {
      if (event.key !== "Escape") return;
      event.stopPropagation();
      followUser(null);
    };
    // Listens in the capture phase, so Escape ends the following before handlers further down see
    // the key. Removal has to pass the same flag.
    addEventListener("keydown", onKey, true);
    onCleanup(() => removeEventListener("keydown", onKey, true));
  });

  return (
    <Portal mount={(world.canvas as HTMLCanvasElement).parentElement!}>
      <div
        data-velk-presence-overlay
        class="pointer-events-none absolute inset-0 z-10 overflow-hidden"
        aria-hidden="true"
      >
        <svg class="absolute inset-0 size-full" fill="none" stroke-width="1.5" aria-hidden="true">
          {/* What the person left selected on another device of theirs would be a frame that nobody can explain. */}
          <For each={otherPeers()}>
            {({ sid, userId }) => {
              onCleanup(() => outlines.delete(sid));
              return <path ref={(path) => outlines.set(sid, path)} stroke={presenceColor(userId)} />;
            }}
          </For>
        </svg>
        <For each={allPeers()}>
          {(peer) => {
            const { sid, userId } = peer;
            onCleanup(() => pointers.delete(sid));
            return (
              <div
                ref={(element) => pointers.set(sid, { element, x: 0, y: 0, isShown: false })}
                data-velk-presence-cursor={userId}
                class="invisible absolute top-0 left-0 will-change-transform"
              >
                <svg width="16" height="18" viewBox="0 0 16 18" aria-hidden="true">
                  <path
                    d="M1 1l4.6 14.2 2.9-5.7 6-2.2z"
                    fill={presenceColor(userId)}
                    stroke="white"
                    stroke-linejoin="round"
                  />
                </svg>
                <span
                  class="absolute top-4 left-3 max-w-40 truncate rounded-md px-1.5 py-0.5 text-2xs text-white"
                  style={{ background: presenceColor(userId) }}
                >
                  {presenceName(peer)}
                </span>
              </div>
            );
          }}
        </For>
      </div>
      <Show when={followed()}>
        {(face) => (
          <div
            data-velk-follow-frame
            class="pointer-events-none absolute inset-0 z-20 border-3"
            style={{ "border-color": face().color }}
          >
            <button
              type="button"
              class="-translate-x-1/2 pointer-events-auto absolute top-0 left-1/2 max-w-full truncate rounded-b-lg px-3 py-1 text-white text-xs"
              style={{ background: face().color }}
              onClick={() => followUser(null)}
            >
              Following {face().name} | Esc to stop
            </button>
          </div>
        )}
      </Show>
    </Portal>
  );
}
